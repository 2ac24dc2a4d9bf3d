import type { QuestStatus } from '~/grammar/list-lines';

interface QuestBox {
  /** `styles/quest-marks.css` draws it. */
  readonly className: string;
  readonly checked: 'false' | 'mixed' | 'true';
  /** The cue that is heard when it is pressed. */
  readonly cue: 'check' | 'uncheck';
}

/** What a quest's box is called in its line, ticked or not: screen readers add whether it is. */
export const boxName = '완료';

/** A quest's box as it is seen and read aloud, in its scroll and everywhere else. */
export const questBoxes = {
  todo: { className: 'vk-check', checked: 'false', cue: 'check' },
  doing: { className: 'vk-check is-half', checked: 'mixed', cue: 'check' },
  done: { className: 'vk-check is-on', checked: 'true', cue: 'uncheck' },
} as const satisfies Record<QuestStatus, QuestBox>;
