import { textsOf } from '~/base/fields';
import { byKorean } from '~/base/sorting';

/** A position that has a name, and moves that lead to it. */
export interface OpeningRow {
  readonly eco: string;
  /** English, such as "Sicilian Defense: Najdorf Variation". */
  readonly name: string;
  /** Such as "e2e4". */
  readonly uci: readonly string[];
  readonly epd: string;
}

export interface Openings {
  readonly lines: readonly OpeningRow[];
  /** By the position's key: see `fenToEpd`. */
  find(epd: string): OpeningRow | undefined;
}

/** What makes a position the same however it was reached: pieces, side to move, castling and en passant. */
export const fenToEpd = (fen: string): string => fen.split(' ').slice(0, 4).join(' ');

let loading: Promise<Openings> | null = null;

/** The named openings, fetched once. Fails with a sentence, or as fetching does; the next call tries again. */
export function loadOpenings(): Promise<Openings> {
  loading ??= fetchOpenings().catch((error: unknown) => {
    loading = null;
    throw error;
  });
  return loading;
}

async function fetchOpenings(): Promise<Openings> {
  const answer = await fetch('/vendor/openings/openings.json', {
    signal: AbortSignal.timeout(30_000),
  });
  if (!answer.ok) throw new Error(`오프닝 표를 받지 못했어요(${answer.status}).`);
  return readOpenings(await answer.json());
}

export function readOpenings(rows: unknown): Openings {
  const lines = (Array.isArray(rows) ? rows : []).map((row): OpeningRow => {
    const [eco = '', name = '', moves = '', epd = ''] = textsOf(row);
    return { eco, name, uci: moves.split(' '), epd };
  });
  const byPosition = new Map(lines.map((row) => [row.epd, row]));
  return { lines, find: (epd) => byPosition.get(epd) };
}

/** The openings whose code and name hold every word of the query, the shortest first. */
export function searchOpenings({ lines }: Openings, query: string): readonly OpeningRow[] {
  const words = query.toLowerCase().split(/\s+/);
  return lines
    .filter(({ eco, name }) => {
      const text = `${eco} ${name}`.toLowerCase();
      return words.every((word) => text.includes(word));
    })
    .toSorted((a, b) => a.uci.length - b.uci.length || byKorean(a.name, b.name));
}
