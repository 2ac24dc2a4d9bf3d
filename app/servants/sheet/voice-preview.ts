import { useEffect } from 'react';

import { createStore } from '~/base/store';
import { stopSpeech } from '~/guild/voice/voice-queue';
import { volumeStore } from '~/workspace/volumes';

/** What is being heard as a sample; "" for nothing. */
const playing = createStore('');
let clip: { readonly audio: HTMLAudioElement; readonly address: string } | null = null;

/** Plays a sample in place of whatever is heard. It is an address, or the bytes of a WAV file. */
export async function playPreview(key: string, sound: unknown): Promise<void> {
  stopPreview();
  stopSpeech();
  const address =
    sound instanceof Uint8Array
      ? URL.createObjectURL(new Blob([new Uint8Array(sound)], { type: 'audio/wav' }))
      : String(sound);
  const audio = new Audio(address);
  audio.volume = volumeStore.get().voice;
  const own = { audio, address };
  clip = own;
  playing.set(key);
  const stop = () => {
    if (clip === own) stopPreview();
  };
  audio.addEventListener('ended', stop);
  try {
    await audio.play();
  } catch (error) {
    // Another sample has taken its place.
    if (clip !== own) return;
    stop();
    throw new Error('소리를 재생하지 못했어요.', { cause: error });
  }
}

export function stopPreview(): void {
  clip?.audio.pause();
  if (clip?.address.startsWith('blob:')) URL.revokeObjectURL(clip.address);
  clip = null;
  playing.set('');
}

/** The key of the sample that is heard. It ends with the screen that shows it. */
export function usePreviewKey(): string {
  useEffect(() => stopPreview, []);
  return playing.use();
}
