import { whenIdle } from '~/base/page-life';

import { loadSounds, uiSound } from './ui-sound';

/** What can be clicked. */
const soundControlSelector = [
  'button',
  'a[href]',
  'summary',
  'input[type="checkbox"]',
  'input[type="radio"]',
  '[role="button"]',
  '[role="tab"]',
  '[role="switch"]',
  '[role="checkbox"]',
  '[role="radio"]',
  '[role="option"]',
  '[role="menuitem"]',
  '[role="menuitemcheckbox"]',
  '[role="menuitemradio"]',
].join();

/** One out of several: a click on the one that is chosen switches nothing off. */
const choices = 'input[type="radio"], [role="radio"], [role="menuitemradio"]';

let stopListening: (() => void) | undefined;

/**
 * Gives every control of the page a sound when it is clicked. `data-sfx` on a control or around it
 * names another cue, or "off". A control whose own handler plays a cue is heard with that one alone.
 */
export function installSoundClickHook(): () => void {
  if (typeof window === 'undefined') return () => undefined;
  stopListening ??= listen();
  return () => {
    stopListening?.();
    stopListening = undefined;
  };
}

function listen(): () => void {
  const end = new AbortController();
  const untilFirst = new AbortController();
  const toEverything = { capture: true, passive: true };
  const prewarm = () => {
    untilFirst.abort();
    void uiSound.prewarm();
  };
  window.addEventListener('click', playClick, { ...toEverything, signal: end.signal });
  for (const gesture of ['pointerdown', 'keydown', 'touchstart']) {
    window.addEventListener(gesture, prewarm, { ...toEverything, signal: untilFirst.signal });
  }
  // Here before the first click, so that it is heard.
  const stopWaiting = whenIdle(() => uiSound.isEnabled() && void loadSounds());
  return () => {
    end.abort();
    untilFirst.abort();
    stopWaiting();
  };
}

function playClick({ isTrusted, target }: Event): void {
  if (!isTrusted || !uiSound.isEnabled() || !(target instanceof Element)) return;
  const control = target.closest(soundControlSelector);
  if (!control || control.matches(':disabled, [aria-disabled="true"]')) return;
  if (control.closest('.cm-content')) return;
  const cue = soundCueFor(control);
  if (cue === null) return;
  const { sequence } = uiSound.getActivity();
  // The control's own handlers come first.
  setTimeout(() => {
    if (uiSound.getActivity().sequence === sequence) uiSound.play(cue);
  });
}

/** What a click on the control is about to do, as a cue; null for silence. */
export function soundCueFor(control: Element): string | null {
  const named = control.closest('[data-sfx]')?.getAttribute('data-sfx');
  if (named) return named === 'off' ? null : named;
  if (control.matches('input[type="checkbox"]')) {
    // The browser has changed it already. Everything below still shows what was before the click.
    return control.matches(':checked') ? 'toggle-on' : 'toggle-off';
  }
  if (control.matches(choices)) return 'select';
  if (control.matches('summary')) return control.matches('[open] > *') ? 'close' : 'open';
  const state = control.getAttribute('aria-pressed') ?? control.getAttribute('aria-checked');
  if (state === 'true' || state === 'mixed') return 'toggle-off';
  if (state === 'false') return 'toggle-on';
  const expanded = control.getAttribute('aria-expanded');
  if (expanded === 'true') return 'close';
  if (expanded === 'false') return 'open';
  return control.matches('[role="tab"], [role="option"], [role^="menuitem"]') ? 'select' : 'press';
}
