import { isWordCode } from '../../engine/character-tests';
import { unicodeLetterRanges } from './unicode-letter-ranges';

const firstLetter = 0xaa;
const lastLetter = 0xffdc;

/** Starts and ends by turns. */
let ranges: Uint16Array | undefined;

function readRanges(): Uint16Array {
  let end = 0;
  return Uint16Array.from(
    unicodeLetterRanges.split(' '),
    (step) => (end += Number.parseInt(step, 36)),
  );
}

/** Whether a UTF-16 unit is a letter outside ASCII: the same ones whatever the machine's Unicode version. */
export function isUnicodeLetter(code: number): boolean {
  if (!(code >= firstLetter && code <= lastLetter)) return false;
  ranges ??= readRanges();
  let low = 0;
  let high = ranges.length / 2 - 1;
  while (low < high) {
    const middle = (low + high + 1) >> 1;
    if ((ranges[middle * 2] ?? 0) <= code) low = middle;
    else high = middle - 1;
  }
  return code <= (ranges[low * 2 + 1] ?? 0);
}

/** Whether a name may hold that UTF-16 unit: a letter of any language, a digit or an underscore. */
export const isNameCode = (code: number): boolean => isWordCode(code) || isUnicodeLetter(code);
