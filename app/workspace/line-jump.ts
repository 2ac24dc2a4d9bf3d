import { allGroups, focusedGroup } from './tabs/tab-layout';
import { currentLayout, openScroll } from './tabs/tabs';

export interface LineJump {
  /** Counted from 0. With `raw` among all lines of the file, front matter included. */
  readonly line: number;
  /** The line's text when the jump was asked for: it may have moved since. */
  readonly raw?: string;
}

/** Goes with the window event "vk:scroll-to-line". */
export interface LineJumpRequest extends LineJump {
  readonly path: string;
}

declare global {
  interface WindowEventMap {
    'vk:scroll-to-line': CustomEvent<LineJumpRequest>;
  }
}

/** How long a jump is fresh, in ms. */
const lifetime = 5_000;
const pending = new Map<string, LineJump & { readonly at: number }>();

/** Opens a scroll at a line. An editor that is still opening takes the jump when it is ready. */
export function openScrollAtLine(path: string, line: number, raw?: string): void {
  const jump = raw === undefined ? { line } : { line, raw };
  pending.set(path, { ...jump, at: Date.now() });
  openScroll(path);
  const detail: LineJumpRequest = { path, ...jump };
  window.dispatchEvent(new CustomEvent('vk:scroll-to-line', { detail }));
}

/**
 * Whether the editor in this group is the one to answer a jump in the scroll: the focused group's
 * when it shows the scroll, else the first that does.
 */
export function answersLineJump(path: string, groupId: string): boolean {
  const layout = currentLayout();
  const shown = [focusedGroup(layout), ...allGroups(layout)].find((group) => group.active === path);
  return shown?.id === groupId;
}

/** Hands out the jump that waits for a scroll, once and only while it is fresh. */
export function takeLineJump(path: string): LineJump | null {
  const jump = pending.get(path);
  pending.delete(path);
  return jump && Date.now() - jump.at < lifetime ? jump : null;
}
