import type { QuestStatus } from '~/grammar/list-lines';

interface QuestBox {
  /** `styles/quest-marks.css` draws it. */
  readonly className: string;
  readonly checked: 'false' | 'mixed' | 'true';
  /** What a press does. */
  readonly label: string;
  /** The cue that is heard then. */
  readonly cue: 'check' | 'uncheck';
}

/** A quest's box as it is seen and read aloud, in its scroll and everywhere else. */
export const questBoxes = {
  todo: { className: 'vk-check', checked: 'false', label: '완료', cue: 'check' },
  doing: { className: 'vk-check is-half', checked: 'mixed', label: '완료', cue: 'check' },
  done: { className: 'vk-check is-on', checked: 'true', label: '완료 취소', cue: 'uncheck' },
} as const satisfies Record<QuestStatus, QuestBox>;
