import { accompaniments } from '../composing/accompaniment';
import { lineSpots } from '../composing/line-nodes';
import { playerSpots } from '../composing/role-nodes';
import type { NodeRecord, SongCharacter, SongRole } from '../song/song-records';

/** Older versions put the tempo before the names of moods and pieces. */
const tempoWords = new Set(['Lento', 'Andante', 'Allegro', 'Presto', '잔잔한', '걷는', '바쁜']);

export function stripTempoWord(name: string): string {
  const end = name.indexOf(' ');
  return end > 0 && tempoWords.has(name.slice(0, end)) ? name.slice(end + 1) : name;
}

const newMoodNames = new Map([
  ['섞인 정원', 'Tutti'],
  ['Garden', 'Tutti'],
  ['건반', 'Keys'],
  ['칩튠', 'Chip'],
  ['부서진 기계', 'Glitch'],
  ['안개', 'Mist'],
  ['종소리', 'Bells'],
  ['코어 없음', '스타일 없음'],
]);

/** A mood's name as it is called now. */
export function cleanMoodName(name: string): string {
  const bare = stripTempoWord(name);
  return newMoodNames.get(bare) ?? bare;
}

interface Spot {
  readonly x: number;
  readonly y: number;
}

/** How far a player was put from its place, at most. */
const near: Spot = { x: 0.031, y: 0.021 };
const exact: Spot = { x: 0.001, y: 0.001 };

/** Finds the song's players among nodes that were saved before they had roles: by instrument and place. */
export function attachSongRoles(
  nodes: readonly NodeRecord[],
  char: SongCharacter | null,
): readonly NodeRecord[] {
  const found = [...nodes];
  const attach = (
    sing: SongRole,
    spot: Spot,
    reach: Spot,
    isMeant: (node: NodeRecord) => boolean,
  ) => {
    const place = found.findIndex(
      (node) =>
        !node.sing &&
        !node.useMot &&
        isMeant(node) &&
        Math.abs(node.x - spot.x) <= reach.x &&
        Math.abs(node.y - spot.y) <= reach.y,
    );
    const node = found[place];
    if (node) found[place] = { ...node, sing, singAuto: null };
  };
  if (char?.song) {
    attach('lead', playerSpots.lead, near, ({ inst }) => inst === char.lead);
    for (const [role, voice] of accompaniments[char.song.acc] ?? []) {
      attach(role, playerSpots[role], near, ({ inst }) => inst === voice);
    }
  } else if (char && char.melodyP > 0) {
    // No other node is made as loud as a single melody.
    attach('lead', playerSpots.lead, near, ({ vol }) => Math.abs(vol - 0.42) <= 0.001);
  }
  attach('drums', lineSpots.drums, exact, ({ inst }) => inst === 'drum');
  attach('bass', lineSpots.bass, exact, () => true);
  return found;
}
