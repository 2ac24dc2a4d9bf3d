import { readFileSync } from 'node:fs';

import { Chess } from 'chess.js';
import { afterEach, expect, test, vi } from 'vitest';

import { playMove } from './chess-replay';
import { fenToEpd, loadOpenings, readOpenings, searchOpenings } from './openings';

const rows: unknown = JSON.parse(readFileSync('public/vendor/openings/openings.json', 'utf8'));
const openings = readOpenings(rows);

afterEach(() => {
  vi.unstubAllGlobals();
});

/** The position after some moves. Many openings begin alike. */
const positions = new Map([['', new Chess().fen()]]);
function positionAfter(moves: readonly string[]): string {
  const key = moves.join(' ');
  const known = positions.get(key);
  if (known !== undefined) return known;
  const board = new Chess(positionAfter(moves.slice(0, -1)));
  const position = playMove(board, moves.at(-1) ?? '')?.after ?? 'unreachable';
  positions.set(key, position);
  return position;
}

test('the moves of every opening lead to its position', () => {
  expect(openings.lines).toHaveLength(3552);
  const wrong = openings.lines.filter(({ uci, epd }) => fenToEpd(positionAfter(uci)) !== epd);
  expect(wrong).toEqual([]);
});

test('openings are found by all words of their code and name, the shortest first', () => {
  const najdorf = searchOpenings(openings, ' Najdorf  b90 ');
  expect(najdorf.length).toBeGreaterThan(1);
  expect(najdorf[0]).toMatchObject({ eco: 'B90', name: 'Sicilian Defense: Najdorf Variation' });
  expect(najdorf.every(({ eco, name }) => eco === 'B90' && name.includes('Najdorf'))).toBe(true);
  const all = searchOpenings(openings, '');
  expect(all).toHaveLength(3552);
  expect(all.slice(0, 20).every(({ uci }) => uci.length === 1)).toBe(true);
});

test('a table that didn’t come is fetched again, one that did isn’t', async () => {
  const fetched = vi
    .fn<() => Promise<Response>>()
    .mockResolvedValueOnce(new Response('', { status: 404 }))
    .mockResolvedValue(Response.json(rows));
  vi.stubGlobal('fetch', fetched);
  await expect(loadOpenings()).rejects.toThrow('오프닝 표를 받지 못했어요(404).');
  expect((await loadOpenings()).lines).toHaveLength(3552);
  await loadOpenings();
  expect(fetched).toHaveBeenCalledTimes(2);
});
