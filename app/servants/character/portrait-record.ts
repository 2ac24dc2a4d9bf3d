import { fieldsOf, jsonIn, numberOr } from '~/base/fields';
import { readSaved } from '~/base/saved-value';

/** What a character's window leaves for the main one: a picture of the head, from which it may make a face. */
interface Portrait {
  readonly image: string;
  readonly at: number;
  /** The model that it shows. */
  readonly model?: string;
}

/** The side of a portrait, in pixels. */
export const portraitSize = 384;

export const portraitPrefix = 'vk:servant-portrait:';

/** Null for what isn't a portrait. */
function readPortrait(saved: string | null): Portrait | null {
  const { image, at, model } = fieldsOf(jsonIn(saved));
  const time = numberOr(at, null);
  if (typeof image !== 'string' || !image.startsWith('data:image/') || time === null) return null;
  return { image, at: time, ...(typeof model === 'string' && { model }) };
}

export const portraitOf = (servantId: string): Portrait | null =>
  readPortrait(readSaved(portraitPrefix + servantId));

export function leavePortrait(servantId: string, image: string, model?: string): void {
  if (servantId === '') return;
  try {
    const portrait: Portrait = { image, at: Date.now(), ...(model && { model }) };
    localStorage.setItem(portraitPrefix + servantId, JSON.stringify(portrait));
  } catch {
    // Without room for it, the face stays as it is.
  }
}
