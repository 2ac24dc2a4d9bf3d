import { day } from '~/base/durations';
import { clamp } from '~/base/numbers';
import { isWithin } from '~/grammar/vault-paths';

const journalDay = /^archive\/journal\/(?:.*\D)?(\d{4}-\d{2}-\d{2})\.md$/i;

/** Lower ones are synced first: settings, then the newest journals, then what the user works on. */
export function syncPriority(path: string, now = Date.now()): number {
  if (path.startsWith('.vesk/')) return 0;
  const date = journalDay.exec(path)?.[1];
  const age = date === undefined ? Number.NaN : (now - Date.parse(date)) / day;
  if (!Number.isNaN(age)) return 1 + clamp(age / 100_000, 0, 0.99);
  if (isWithin(path, 'Project') || isWithin(path, 'Area')) return 2;
  return path.startsWith('Archive/') ? 4 : 3;
}
