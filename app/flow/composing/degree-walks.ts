import { modulo } from '../harmony/pitch-sets';
import { holdSome } from '../harmony/progressions';
import { memberAt, weightedChoice } from '../harmony/weighted-choice';
import type { SongDraws } from '../song/song-draws';
import { degreeMoves, type NamedProgression } from '../tables/named-progressions';

/** How long a progression in a simple scale becomes, and how calm. */
interface WalkWishes {
  readonly scale: string;
  /** Bars; 0 leaves the length free. */
  readonly target: number;
  readonly slow: boolean;
}

/** Home and one other chord, back and forth. */
export function pendulumDegrees({ scale, target, slow }: WalkWishes, draws: SongDraws): number[] {
  const { random, pick } = draws;
  const isLydian = scale === 'lydian';
  const count = target || pick([4, 8]);
  const held = slow ? 2 : pick([1, 2, 2]);
  const groups = Array.from({ length: Math.ceil(count / held) }, (_, group) => {
    if (group % 2 === 0) return 0;
    if (isLydian) return 1;
    return random() < 0.2 ? 5 : 3;
  });
  return groups.flatMap((degree) => Array.from({ length: held }, () => degree)).slice(0, count);
}

/** A progression that many songs know, cut so that its end is the end. */
export function drawNamed(
  list: readonly NamedProgression[],
  target: number,
  { random }: SongDraws,
): { readonly name: string; readonly degrees: number[] } {
  const { name, degrees } = weightedChoice(list, ({ w: weight }) => weight, random);
  const count = target || degrees.length;
  const offset = modulo(-count, degrees.length);
  const cut = Array.from({ length: count }, (_, bar) =>
    memberAt(degrees, (offset + bar) % degrees.length),
  );
  return { name, degrees: cut };
}

/** A few degrees from home on, held until the bars are full. With a target it ends so that home may follow. */
export function walkDegrees(wishes: WalkWishes, draws: SongDraws): number[] {
  const { scale, target } = wishes;
  const { random, pickByWeight } = draws;
  const moves = degreeMoves(scale);
  const walk = (length: number) => {
    const degrees = [0];
    while (degrees.length < length) {
      degrees.push(Number(pickByWeight(memberAt(moves, memberAt(degrees, degrees.length - 1)))));
    }
    return degrees;
  };

  if (target === 0) {
    return holdSome(walk(Number(pickByWeight({ 2: 1, 3: 2, 4: 4, 5: 1.5, 6: 1 }))), 0.3, random);
  }

  const distinct = Math.min(target, drawDistinct(wishes, draws));
  const cadence = random() < 0.78 ? 4 : 3;
  const groups = walk(distinct - 1).map((degree) => [degree]);
  if (distinct > 1) groups.push([scale === 'lydian' ? (random() < 0.6 ? 1 : 4) : cadence]);
  for (let bars = groups.length; bars < target; bars += 1) {
    const place =
      random() < 0.3
        ? 0
        : random() < 0.3
          ? groups.length - 1
          : Math.floor(random() * groups.length);
    const group = memberAt(groups, place);
    group.push(memberAt(group, 0));
  }
  return groups.flat();
}

function drawDistinct({ target, slow }: WalkWishes, { pickByWeight }: SongDraws): number {
  if (target <= 4) return Number(pickByWeight(slow ? { 2: 3, 3: 1 } : { 2: 1, 3: 2, 4: 4 }));
  return Number(pickByWeight(slow ? { 3: 2, 4: 2 } : { 3: 1, 4: 3, 5: 2, 6: 2 }));
}
