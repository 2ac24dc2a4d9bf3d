import { type ChangeDesc, StateEffect, StateField } from '@codemirror/state';

/** Where the user gave words a mark with a key or the format bar. */
export interface Made {
  readonly from: number;
  readonly to: number;
  readonly mark: string;
}

const mapMade = ({ from, to, mark }: Made, changes: ChangeDesc): Made => ({
  from: changes.mapPos(from),
  to: changes.mapPos(to),
  mark,
});

/** What else changes with the mark may make the text shorter. */
export const makeMark = StateEffect.define<Made>({ map: mapMade });

/**
 * Amid a word marks look like the signs of a sum, as in "가로*세로*높이". Those that the user made are none while the scroll
 * is open.
 */
export const madeMarks = StateField.define<readonly Made[]>({
  create: () => [],
  update(made, { changes, docChanged, effects }) {
    if (!docChanged) return made;
    const placed = made.map((each) => mapMade(each, changes));
    return [...placed, ...effects.flatMap((effect) => (effect.is(makeMark) ? effect.value : []))];
  },
});
