import type { VaultSession } from '~/vault/session';
import { nowPlayingStore } from '~/workspace/now-playing';

import { getPool } from '../mind/thoughts';
import { isPlayingNow } from '../senses/heard-music';
import { senseOn } from '../senses/sense-switches';
import { drawOne } from '../words/draws';
import { journalLines, readJournal } from './journal-reading';

/** What a poem sets out from. */
export interface PoemMaterial {
  readonly kind: 'journal' | 'music' | 'time';
  /** "" for the time. */
  readonly text: string;
}

/** A line of the journal, or else the song that plays. */
function pickMaterial(journal: string, song: string, random: number): PoemMaterial {
  const line = drawOne(journalLines(journal), random);
  if (line !== null) return { kind: 'journal', text: line };
  const text = song.trim().slice(0, 120);
  return text === '' ? { kind: 'time', text } : { kind: 'music', text };
}

export async function poemMaterial(session: VaultSession, now: number): Promise<PoemMaterial> {
  const playing = senseOn('music') ? nowPlayingStore.get() : null;
  const song = isPlayingNow(playing, now)
    ? `${playing.source} 의 곡 「${playing.title}」(${playing.about})`
    : '';
  return pickMaterial(await readJournal(session, now), song, Math.random());
}

/** What the servant thought by itself and hasn't said, the weightiest first. */
export const aphorismThoughts = (servantId: string): readonly string[] =>
  getPool(servantId)
    .filter(({ origin, text }) => origin === undefined && text.trim() !== '')
    .toSorted((a, b) => (b.rating ?? 0) - (a.rating ?? 0))
    .slice(0, 5)
    .map(({ text }) => text.trim());
