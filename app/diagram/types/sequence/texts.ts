import { parseColour } from '../../engine/colours';

/** A text that may say itself whether it is wrapped. */
export interface MessageText {
  readonly text: string;
  readonly wrap?: boolean | undefined;
}

/** The text behind a "wrap:" or "nowrap:". */
export function parseMessage(written: string): MessageText {
  const text = written.trim();
  const [prefix, no] = /^:?(no)?wrap:/.exec(text) ?? [];
  if (prefix === undefined) return { text };
  return { text: text.slice(prefix.length).trim(), wrap: no === undefined };
}

/** What stands behind "box". */
export interface BoxData {
  readonly text: string | undefined;
  readonly color: string;
  readonly wrap?: boolean | undefined;
}

/** The colour of boxes that name none. */
export const noColour = 'transparent';
const colourAndLabel = /^((?:rgb|hsl)a?\s*\(.*\)|[\p{L}\p{N}_]*)(.*)$/su;

/** Reads a colour and a label. Without a colour, all of it is the label. */
export function parseBoxData(written: string): BoxData {
  const whole = written.trim();
  const [, first = '', rest = ''] = colourAndLabel.exec(whole) ?? [];
  const isClear = first.toLowerCase() === noColour;
  const isColour = isClear || parseColour(first) !== undefined;
  const { text, wrap } = parseMessage(isColour ? rest : whole);
  return { text: text || undefined, color: isColour && !isClear ? first : noColour, wrap };
}
