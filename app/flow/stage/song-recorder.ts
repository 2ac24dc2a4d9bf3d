import { createStore, type Store } from '~/base/store';
import { saveFile } from '~/ui/save-file';

import type { Band } from '../playing/band';
import { openBandSound } from '../playing/band-sound';
import { togglePlay } from '../playing/playback';
import { startRecording, type Recording } from '../sound/recording';
import { wakeSound } from '../sound/sleeping';

export interface Recorder {
  /** Null while nothing is recorded. */
  readonly recording: Store<Recording | null>;
  /** Records what is heard; a silent band begins to play. */
  readonly begin: () => Promise<void>;
  /** Ends the recording, if there is one, and saves it as a WAV file. */
  readonly end: () => Promise<void>;
}

export function makeRecorder(band: Band): Recorder {
  const recording = createStore<Recording | null>(null);
  return {
    recording,
    begin: async () => {
      const { sound } = openBandSound(band);
      void wakeSound(sound);
      const started = await startRecording(sound);
      // Pressed twice while the first one was getting ready.
      if (recording.get()) {
        await started.end();
        return;
      }
      recording.set(started);
      if (!band.view.get().playing) await togglePlay(band);
    },
    end: async () => {
      const running = recording.get();
      if (!running) return;
      recording.set(null);
      const file = await running.end();
      if (file) saveFile(file, `sound-${band.song.get().seed}-${Date.now()}.wav`);
    },
  };
}
