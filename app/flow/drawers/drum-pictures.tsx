import type { DrumStyle } from '../tables/drum-names';
import type { MeterName } from '../tables/song-meters';
import { Picture, strokes } from './drawer-pictures';

interface DrumPlaces {
  readonly kicks: readonly number[];
  readonly snares: readonly number[];
}

const marching: DrumPlaces = { kicks: [0, 4, 8, 12], snares: [4, 12] };

/** Where kick and snare fall in a bar of sixteenths. */
const places: Readonly<Partial<Record<DrumStyle, DrumPlaces>>> = {
  bossa: { kicks: [0, 6, 8, 14], snares: [4, 10, 12] },
  four: marching,
  house: marching,
  kaiwai: marching,
  drive: marching,
  back: { kicks: [0, 8, 10], snares: [4, 12] },
  broken: { kicks: [0, 6, 10], snares: [4, 13] },
  sparse: { kicks: [0], snares: [8] },
  motif: { kicks: [0, 3, 8, 11], snares: [12] },
  boombap: { kicks: [0, 7, 10], snares: [4, 12] },
  breaks: { kicks: [0, 10], snares: [4, 7, 12, 15] },
  trap: { kicks: [0, 7, 11], snares: [8] },
  bounce: { kicks: [0, 6, 8, 14], snares: [4, 12] },
  swing: { kicks: [0, 8], snares: [6, 14] },
  brush: { kicks: [0, 8], snares: [4, 12] },
};

const even = [0, 2, 4, 6, 8, 10, 12, 14];

/** The bar of a drum style: kicks are tall, snares half as tall, hats short. */
export function DrumPicture({ style }: { readonly style: DrumStyle }) {
  const { kicks, snares } = places[style] ?? { kicks: [0], snares: [] };
  const at = (steps: readonly number[]) => steps.map((step) => step * 7 + 1.5);
  const isStruck = (step: number) => kicks.includes(step) || snares.includes(step);
  const hats = style === 'sparse' ? [] : even.filter((step) => !isStruck(step));
  const alone = snares.filter((step) => !kicks.includes(step));
  return (
    <Picture
      width={110}
      height={14}
      path={strokes(at(kicks), 13, 1.5) + strokes(at(alone), 13, 6.5)}
      quiet={strokes(at(hats), 13, 10.75)}
    />
  );
}

const accents: Readonly<Record<MeterName, string>> = {
  '4/4': 'SwMw',
  '3/4': 'Sww',
  '6/8': 'SwwMww',
  '5/4': 'SwwMw',
  '7/8': 'SwMwMww',
};

/** The beats of a bar: the strong one is tall, the middle ones half as tall. */
export const MeterPicture = ({ meter }: { readonly meter: MeterName }) => {
  const beatsOf = (strength: string) =>
    Array.from(accents[meter]).flatMap((each, beat) => (each === strength ? [2 + 8 * beat] : []));
  return (
    <Picture
      width={64}
      height={12}
      path={
        strokes(beatsOf('S'), 11, 1) + strokes(beatsOf('M'), 11, 4) + strokes(beatsOf('w'), 11, 7)
      }
    />
  );
};
