import { errorText } from '~/base/error-text';

import { makeMemoryVault, type MemoryVault } from '../back-ends/test-memory-vault';
import { vaultState, type VaultSession } from '../session';
import { makeLuck, type Luck } from './storm-weather';
import { StormWords, type Letter } from './storm-words';

export const journal = 'Archive/Journal/2025/03/2025-03-05.md';

/** What everybody who takes part in a storm has in common. */
export interface StormWorld {
  readonly luck: Luck;
  readonly words: StormWords;
  readonly storages: Readonly<Record<Letter, MemoryVault>>;
  /** Without failures, and pages that end in the middle, no word may be found in two files either. */
  readonly isFair: boolean;
  /** Folders of a plain browser don't tell what other programs change. */
  readonly isWatched: boolean;
  /** How many moves of scrolls and changes of data are under way. */
  underWay: number;
  /** Tells what happened, for whoever looks for a fault. */
  note(text: string): void;
  /** Whoever asked for something is told of its failure. Here, only what is stored counts. */
  readonly ignore: (error: unknown) => void;
}

export function makeWorld(seed: number, log: string[]): StormWorld {
  const luck = makeLuck(seed);
  const words = new StormWords();
  const storages = {
    a: makeMemoryVault({ name: 'a', key: `${seed}a`, files: firstFiles('a') }),
    b: makeMemoryVault({ name: 'b', key: `${seed}b`, files: firstFiles('b') }),
  };
  for (const storage of Object.values(storages)) words.keep(allText(storage));
  const note = (text: string) => void log.push(`${Date.now()} ${text}`);
  const ignore = (error: unknown) => note(`  ${errorText(error)}`);
  const isFair = luck.chance(0.3);
  const isWatched = isFair || luck.chance(0.7);
  return { luck, words, storages, isFair, isWatched, underWay: 0, note, ignore };
}

const firstFiles = (letter: Letter) => ({
  'Inbox.md': `# 받은 것\n- [ ] ${letter}1\n- [ ] ${letter}2\n`,
  'Notes/하루.md': `---\n상태: ${letter}7\n---\n${letter}3\n\n${letter}4`,
  'Area/집/생각.md': `- [ ] ${letter}5\r\n${letter}6\r\n`,
});

/** The files of a vault but for its history, which holds every text once more. */
export const filesIn = (storage: MemoryVault): readonly string[] =>
  storage.paths().filter((path) => !path.startsWith('.vesk/versions/'));

/** All that is stored in a vault, wherever it lies. */
export const allText = (storage: MemoryVault): string =>
  filesIn(storage).map(storage.text).join('\n');

/** The letter of the vault that a session is in. */
export const letterOf = (session: VaultSession | null): Letter =>
  session?.key.endsWith('b') ? 'b' : 'a';

/** A scroll that the person sees in the tree. */
export const anyScroll = ({ luck }: StormWorld): string =>
  luck.pick(vaultState.get().files.filter((path) => path.endsWith('.md'))) ?? journal;

/** The text with a word more, somewhere. */
export function withWord({ luck }: StormWorld, text: string, word: string): string {
  const lines = text.split('\n');
  const index = luck.below(lines.length);
  if (luck.chance(0.4)) lines[index] = `${lines[index]?.replace('\r', '')} ${word}`;
  else lines.splice(index, 0, luck.chance(0.5) ? `- [ ] ${word}` : word);
  return lines.join('\n');
}
