import { clockToMinutes } from '~/grammar/days';

import { endsNextDay } from './occurrences';

/** When something takes place. */
export interface When {
  /** "YYYY-MM-DD" */
  readonly date: string;
  /** "HH:MM"; null for the whole day. */
  readonly time: string | null;
  readonly endTime: string | null;
}

interface WhenFieldsProps {
  /** What the fields start with. */
  readonly when: When;
  /** What repeats has no day to choose. */
  readonly repeats?: boolean;
  /** The time takes the focus when the fields appear. */
  readonly focused?: boolean;
}

/** A field without limits reads 20270315 as a day of the year 202703, and 27-3-15 as one of 2731: the plan would vanish. */
const days = { min: '1900-01-01', max: '2199-12-31' } as const;

/** The day, and the time from which and until which: fields of a form for `readWhen`. */
export function WhenFields({ when, repeats = false, focused = false }: WhenFieldsProps) {
  return (
    <div className="vk-cal-when">
      {!repeats && (
        <label className="is-day">
          <small>날짜</small>
          <input
            className="vk-input"
            type="date"
            name="date"
            required
            {...days}
            defaultValue={when.date}
          />
        </label>
      )}
      <label>
        <small>시작</small>
        <input
          className="vk-input"
          type="time"
          name="time"
          autoFocus={focused}
          defaultValue={when.time ?? ''}
        />
      </label>
      <label>
        <small>끝</small>
        <input className="vk-input" type="time" name="endTime" defaultValue={when.endTime ?? ''} />
      </label>
    </div>
  );
}

/** What a field for times can show. Of "24:00" it shows nothing. */
const clockTime = /^(?:[01]\d|2[0-3]):[0-5]\d$/;

/** What the fields of the form say now, if they started with `when`. Fails when the end comes before the beginning. */
export function readWhen(form: HTMLFormElement, when: When): When {
  const fields = new FormData(form);
  const read = (name: keyof When) => {
    const value = fields.get(name);
    if (typeof value === 'string' && value !== '') return value;
    const first = when[name];
    return first === null || clockTime.test(first) ? null : first;
  };
  const time = read('time');
  const end = read('endTime');
  // Midnight as an end is that of the same day.
  const endTime = time === null || end === null ? null : end === '00:00' ? '23:59' : end;
  const isBefore = time !== null && endTime !== null && endTime <= time;
  if (isBefore && !endsNextDay(clockToMinutes(time), clockToMinutes(endTime))) {
    throw new Error('끝나는 시각이 시작보다 늦어야 해요.');
  }
  return { date: read('date') ?? when.date, time, endTime };
}
