import { pitchName, scaleTitle } from '../harmony/pitch-sets';
import type { SectionName } from '../playing/band';
import { sectionNames } from '../playing/section-change';
import type { NodeRecord, SongState } from '../song/song-records';
import { isPart } from '../tables/device-names';
import { bassInstrumentNames, instrumentNames } from '../tables/instrument-names';
import { musicStyles } from '../tables/music-styles';

const tempoWord = (bpm: number): string =>
  bpm < 80 ? '느리게' : bpm < 112 ? '걷는 빠르기' : '빠르게';

/** Says in a few words what a song sounds like, for servants and the status bar. */
export function aboutText(song: SongState, section: SectionName): string {
  const { bpm, char, chord, bass, bassInst, drums, layers, nodes } = song;
  return [
    musicStyles.find(({ id }) => id === char?.style)?.name,
    `${pitchName(song.root)} ${scaleTitle(song.scale)}`,
    `${tempoWord(bpm)}(♩${bpm})`,
    ...mostSounds(nodes),
    chord && bass && `${bassInstrumentNames[bassInst]} 베이스`,
    drums && '드럼',
    layers && `지금은 ${sectionNames[section]}`,
  ]
    .filter(Boolean)
    .join(', ');
}

/** The three that are heard most often. */
function mostSounds(nodes: readonly NodeRecord[]): readonly string[] {
  const counts = new Map<string, number>();
  for (const node of nodes) {
    const { mute, arp, inst } = node;
    if (mute || isPart(node)) continue;
    const name = arp ? '아르페지오' : instrumentNames[inst];
    counts.set(name, (counts.get(name) ?? 0) + 1);
  }
  return [...counts]
    .sort(([, one], [, other]) => other - one)
    .slice(0, 3)
    .map(([name]) => name);
}
