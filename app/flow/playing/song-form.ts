import { motifVariant } from '../composing/motifs';
import { modulo } from '../harmony/pitch-sets';
import { memberAt } from '../harmony/weighted-choice';
import { changeNode, type SongState } from '../song/song-records';
import { relativeKeys } from '../tables/named-scales';
import { setFields, type Band, type SectionName } from './band';
import { moveKey } from './key-moves';
import { setSection } from './section-change';

export const formPartNames = {
  intro: '인트로',
  A: 'A',
  B: 'B',
  brk: '쉼',
  A2: "A'",
  outro: '아웃트로',
} as const;

type FormPart = keyof typeof formPartNames;

const form: readonly (readonly [part: FormPart, section: SectionName])[] = [
  ['intro', 'thin'],
  ['intro', 'thin'],
  ['A', 'build'],
  ['A', 'full'],
  ['A', 'full'],
  ['B', 'full'],
  ['B', 'full'],
  ['brk', 'brk'],
  ['A2', 'full'],
  ['A2', 'full'],
  ['outro', 'thin'],
];

const leads = (band: Band, macro: SongState['macro']): boolean => {
  const song = band.song.get();
  return song.layers && song.macro === macro;
};

/** Whether the song goes through intro, parts and outro, or follows its tension. */
export const followsForm = (band: Band): boolean => leads(band, 'form');
export const followsArc = (band: Band): boolean => leads(band, 'arc');

/** Whether another part begins with the next phrase. */
export const endsPart = ({ form: { place: i, part } }: Band): boolean =>
  i >= 0 && memberAt(form, (i + 1) % form.length)[0] !== part;

export function formStep(band: Band): void {
  const place = band.form;
  place.place = modulo(place.place + 1, form.length);
  const [part, section] = memberAt(form, place.place);
  if (part !== place.part && part === 'B') enterFormB(band);
  if (part !== place.part && part === 'A2') returnHome(band);
  place.part = part;
  setSection(band, section, 1);
}

function enterFormB(band: Band): void {
  const { scale, root, nodes, motif, motifs } = band.song.get();
  band.form.homeKey = { scale, root };
  if (relativeKeys[scale]) band.harmony.forceKey = 'relative';
  endPass(band);
  if (!motif || motifs.length === 0) return;
  const varied = nodes
    .filter(({ useMot, sing }) => useMot && !sing)
    .map(({ id, len, pat }) => {
      return [id, { own: { len, pat }, variant: motifVariant(motifs, band.draws) }] as const;
    });
  band.form.varied = new Map(varied);
  band.song.set((song) =>
    varied.reduce((next, [id, { variant }]) => changeNode(next, id, variant), song),
  );
}

function returnHome(band: Band): void {
  const { homeKey, varied } = band.form;
  const { scale, root } = band.song.get();
  if (homeKey && (homeKey.scale !== scale || homeKey.root !== root)) {
    moveKey(band, '←', homeKey, band.breath.next);
  }
  band.harmony.forceKey = null;
  endPass(band);
  // What somebody changed meanwhile stays.
  band.song.set((song) => ({
    ...song,
    nodes: song.nodes.map((node) => {
      const { own, variant } = varied.get(node.id) ?? {};
      return variant?.len === node.len && variant.pat === node.pat ? { ...node, ...own } : node;
    }),
  }));
  setFields(band.form, { varied: new Map(), homeKey: null });
}

/** The next bar begins a new progression. */
function endPass(band: Band): void {
  band.harmony.needsProgression = true;
  band.harmony.bar = band.song.get().prog.length;
}

/** The next phrase begins the form anew. A part B that was left open keeps its patterns and its key. */
export const beginForm = ({ form: place }: Band): void =>
  setFields(place, { place: -1, part: '', varied: new Map(), homeKey: null });

/** Chooses what leads the sections. */
export function setMacro(band: Band, macro: SongState['macro']): void {
  band.song.set((song) => ({ ...song, macro }));
  beginForm(band);
  band.tension.bar = band.tension.length;
}
