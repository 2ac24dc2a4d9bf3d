import { isWithin } from '~/grammar/vault-paths';

const journalDay = /^archive\/journal\/(?:.*\D)?(\d{4}-\d{2}-\d{2})\.md$/i;
const dayLength = 86_400_000;

/** Lower ones are synced first: settings, then the newest journals, then what the user works on. */
export function syncPriority(path: string, now = Date.now()): number {
  if (path.startsWith('.vesk/')) return 0;
  const day = journalDay.exec(path)?.[1];
  const age = day === undefined ? Number.NaN : (now - Date.parse(day)) / dayLength;
  if (!Number.isNaN(age)) return 1 + Math.min(0.99, Math.max(0, age / 100_000));
  if (isWithin(path, 'Project') || isWithin(path, 'Area')) return 2;
  return path.startsWith('Archive/') ? 4 : 3;
}
