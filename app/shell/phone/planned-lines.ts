import { vaultQuests } from '~/notes/quests/placed-lines';
import type { CalendarLine } from '~/notes/calendar/occurrences';
import { noteIndexState } from '~/vault/note-index/note-index';
import { vaultState } from '~/vault/session';

const pause = 1_500;

/**
 * Calls back with all quests and plans of the vault shortly after they changed, and when the user comes
 * back to the app: by then it may be another day.
 */
export function followPlannedLines(
  take: (lines: readonly CalendarLine[], now: Date) => void,
): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const look = () => {
    if (vaultState.get().phase !== 'ready' || !noteIndexState.get().ready) return;
    const { quests, schedules } = vaultQuests();
    take([...quests, ...schedules], new Date());
  };
  const lookSoon = () => {
    clearTimeout(timer);
    timer = setTimeout(look, pause);
  };
  const stopListening = noteIndexState.subscribe(lookSoon);
  window.addEventListener('vesk:mobile-resume', lookSoon);
  lookSoon();
  return () => {
    clearTimeout(timer);
    stopListening();
    window.removeEventListener('vesk:mobile-resume', lookSoon);
  };
}
