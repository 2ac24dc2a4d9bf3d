import type { TreeRow } from './tree-model';

/** What a key does in the tree: put the cursor on a row, or open or shut the folder under it. */
type TreeStep = { readonly to: number } | { readonly toggle: string };

/** The step that an arrow key, Home or End asks for; nothing when it leads nowhere. */
export function treeStep(rows: readonly TreeRow[], at: number, key: string): TreeStep | null {
  const row = rows[at];
  const to = (index: number) => (rows[index] && index !== at ? { to: index } : null);
  if (key === 'Home') return to(0);
  if (key === 'End') return to(rows.length - 1);
  if (!row) return key === 'ArrowDown' || key === 'ArrowUp' ? to(0) : null;
  if (key === 'ArrowDown') return to(at + 1);
  if (key === 'ArrowUp') return to(at - 1);
  if (key === 'ArrowRight' && row.kind === 'folder') {
    if (!row.open) return { toggle: row.path };
    return (rows[at + 1]?.depth ?? 0) > row.depth ? to(at + 1) : null;
  }
  if (key === 'ArrowLeft') {
    if (row.open) return { toggle: row.path };
    return to(rows.findLastIndex((other, index) => index < at && other.depth < row.depth));
  }
  return null;
}

const initials = 'ㄱㄲㄴㄷㄸㄹㅁㅂㅃㅅㅆㅇㅈㅉㅊㅋㅌㅍㅎ';
// The keys of a Korean keyboard that write them: outside text fields browsers report the Latin letter.
const initialKeys = 'rRseEfaqQtTdwWczxvg';
const firstSyllable = 0xac00;
const syllablesPerInitial = 588;

/** Whether a letter of a title answers a typed one: itself, or a syllable that begins with it. */
function answers(letter: string, typed: string): boolean {
  if (letter.toLowerCase() === typed.toLowerCase()) return true;
  const syllable = Math.floor((letter.charCodeAt(0) - firstSyllable) / syllablesPerInitial);
  const initial = initials[syllable];
  return initial !== undefined && (typed === initial || typed === initialKeys[syllable]);
}

/**
 * The next row whose title begins with what was typed, searched from the cursor on and around.
 * A single letter leads on from the row under the cursor, more letters may stay on it.
 */
export function findTyped(rows: readonly TreeRow[], at: number, typed: string): number | null {
  const start = typed.length === 1 ? at + 1 : Math.max(0, at);
  const begins = (row: TreeRow) => {
    // Other systems write names letter by letter, where a keyboard writes whole syllables.
    const title = row.title.normalize('NFC');
    return Array.from(typed).every((letter, place) => answers(title.charAt(place), letter));
  };
  for (let step = 0; step < rows.length; step++) {
    const index = (start + step) % rows.length;
    const row = rows[index];
    if (row && begins(row)) return index;
  }
  return null;
}
