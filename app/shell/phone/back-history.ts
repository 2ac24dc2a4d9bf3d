import { fieldsOf } from '~/base/fields';
import { joinStops } from '~/base/join-stops';
import { phoneShell } from '~/base/phone-door';
import { closableScreens, veskBack } from '~/ui/back-button';
import { dropEditFocus, phonePaneStore, type PhonePane } from '~/workspace/phone-panes';

/** What an entry of the browser's history stands for. */
interface Place {
  readonly pane: PhonePane;
  /** How many screens lie above the pane. */
  readonly above: number;
}

/** How many entries lead there: one for a side pane, and on it one for each screen above. */
const depthOf = ({ pane, above }: Place): number => (pane === 'main' ? 0 : 1) + above;

/** The phone shell's back button asks the screens itself. */
const shownPlace = (): Place => ({
  pane: phonePaneStore.get(),
  above: phoneShell() ? 0 : closableScreens.get(),
});

function markedPlace(): Place {
  const { vkPane, vkAbove } = fieldsOf(history.state);
  return {
    pane: vkPane === 'left' || vkPane === 'right' ? vkPane : 'main',
    above: typeof vkAbove === 'number' ? vkAbove : 0,
  };
}

/**
 * Lets the browser's "back" close what was opened last, or lead back to the main pane: each of them is an entry of
 * its history. An entry whose screen was closed otherwise goes, too.
 */
export function startBackHistory(): () => void {
  let marked = markedPlace();
  /** The browser takes its time to move. */
  let isMoving = false;
  /** How many entries the user has just gone back. */
  let left = 0;
  let isWaiting = false;

  const move = (steps: number) => {
    isMoving = true;
    history.go(steps);
  };
  const mark = (depth: number, add: boolean) => {
    const pane = depth === 0 ? 'main' : phonePaneStore.get();
    const place = { pane, above: pane === 'main' ? depth : depth - 1 };
    const isKnown = marked.pane === pane && marked.above === place.above;
    marked = place;
    const state = { ...fieldsOf(history.state), vkPane: pane, vkAbove: place.above };
    if (add) history.pushState(state, '');
    else if (!isKnown) history.replaceState(state, '');
  };
  const match = () => {
    if (isMoving) return;
    const [from, to] = [depthOf(marked), depthOf(shownPlace())];
    // The browser's button passes over entries that were added while nobody touched the page. What stayed open, or
    // opened instead, takes those that were left.
    const steps = to > from ? Math.min(to - from, left) : to - from;
    left = 0;
    if (steps !== 0) {
      move(steps);
      return;
    }
    mark(from, false);
    for (let depth = from + 1; depth <= to; depth++) mark(depth, true);
  };
  // One press may close one screen and open another.
  const matchSoon = () => {
    if (isWaiting) return;
    isWaiting = true;
    queueMicrotask(() => {
      isWaiting = false;
      match();
    });
  };
  const follow = () => {
    const before = marked;
    marked = markedPlace();
    if (isMoving) isMoving = false;
    else goTo(depthOf(before) - depthOf(marked));
    matchSoon();
  };
  /** The user went back so many entries, or forward. */
  const goTo = (steps: number) => {
    left = Math.max(0, steps);
    if (shownPlace().above > 0) {
      if (steps > 0) veskBack();
      return;
    }
    if (phonePaneStore.get() !== marked.pane) dropEditFocus();
    phonePaneStore.set(marked.pane);
  };

  window.addEventListener('popstate', follow);
  const stopFollowing = joinStops([
    phonePaneStore.subscribe(matchSoon),
    closableScreens.subscribe(matchSoon),
  ]);
  // A page that was loaded again in a side pane begins with the main one.
  match();
  return () => {
    window.removeEventListener('popstate', follow);
    stopFollowing();
  };
}
