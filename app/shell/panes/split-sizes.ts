import { clamp } from '~/base/numbers';

const smallestLength = 120;

/**
 * The sizes after the handle before part `index` moved by so many pixels. Only its two neighbours
 * change, and neither becomes too small to be used.
 */
export function shiftedSizes(
  lengths: readonly number[],
  index: number,
  travel: number,
): readonly number[] {
  const least = smallestLength - (lengths[index - 1] ?? 0);
  const most = (lengths[index] ?? 0) - smallestLength;
  const shift = least > most ? 0 : clamp(travel, least, most);
  const mean = lengths.reduce((sum, length) => sum + length, 0) / lengths.length;
  return lengths.map((length, part) => {
    const moved = part === index - 1 ? length + shift : part === index ? length - shift : length;
    return moved / mean;
  });
}

interface Part {
  readonly size: number;
}

/** How much of the room a part takes, from 0 to 1. */
export const shareOf = (part: Part, parts: readonly Part[]): number =>
  part.size / parts.reduce((sum, { size }) => sum + size, 0);
