import { readSaved } from '~/base/saved-value';
import {
  getServants,
  servantById,
  servantsLoaded,
  subscribeServantList,
} from '~/guild/people/servants-file';

import { isPhotoAvatar, storeFacePicture } from '../face/face-picture';
import { portraitOf, portraitPrefix } from './portrait-record';

const usedPrefix = 'vk:servant-portrait-used:';
const adopting = new Set<string>();

/** Makes the portrait that a character's window has left the servant's face, unless the user chose a photo. */
async function adoptPortrait(servantId: string): Promise<void> {
  const servant = servantById(servantId);
  const portrait = portraitOf(servantId);
  if (!servant || !portrait || adopting.has(servantId) || isPhotoAvatar(servant.avatar)) return;
  const at = String(portrait.at);
  if (servant.avatar && readSaved(usedPrefix + servantId) === at) return;
  adopting.add(servantId);
  try {
    const image = await (await fetch(portrait.image)).blob();
    await storeFacePicture(servant, image, 'model');
    localStorage.setItem(usedPrefix + servantId, at);
  } catch {
    // The next change of the servants tries again.
  } finally {
    adopting.delete(servantId);
  }
}

/** Gives servants the faces of their characters. */
export function startPortraitWatch(): () => void {
  const adoptAll = () => {
    if (servantsLoaded()) for (const { id } of getServants()) void adoptPortrait(id);
  };
  const follow = ({ key }: StorageEvent) => {
    if (key?.startsWith(portraitPrefix)) void adoptPortrait(key.slice(portraitPrefix.length));
  };
  window.addEventListener('storage', follow);
  const stop = subscribeServantList(adoptAll);
  adoptAll();
  return () => {
    window.removeEventListener('storage', follow);
    stop();
  };
}
