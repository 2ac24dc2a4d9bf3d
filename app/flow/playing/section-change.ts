import { setFields, type Band, type SectionName } from './band';

export const sectionNames: Readonly<Record<SectionName, string>> = {
  thin: '적게',
  build: '늘리기',
  full: '가득',
  brk: '쉼',
};

const restShare: Readonly<Record<SectionName, number>> = {
  thin: 0.5,
  build: 0.25,
  full: 0,
  brk: 0.5,
};

/** Begins a section of as many phrases. A share of the nodes rests in it, always the same ones first. */
export function setSection(band: Band, name: SectionName, phrases: number): void {
  const { nodes } = band.song.get();
  const count = Math.round(nodes.length * restShare[name]);
  const rest = shuffledIds(nodes, 89).slice(0, count);
  setFields(band.section, { name, left: phrases, resting: new Set(rest) });
  band.view.set((view) => (view.section === name ? view : { ...view, section: name }));
}

/** The nodes' ids in an order that looks like chance and depends on nothing but them. */
export const shuffledIds = (nodes: readonly { readonly id: number }[], prime: number): number[] =>
  nodes
    .map(({ id }) => ({ id, place: (id * 2_654_435_761) % prime }))
    .sort((a, b) => a.place - b.place)
    .map(({ id }) => id);
