import { expect, test } from 'vitest';

import { setVolume, startVolumes, volumeStore } from './volumes';

test('every window follows what one of them sets', () => {
  const stop = startVolumes();
  const change = (newValue: string) =>
    window.dispatchEvent(new StorageEvent('storage', { key: 'vesk-volumes', newValue }));
  setVolume('voice', 1.4);
  setVolume('flow', -1);
  expect(volumeStore.get()).toEqual({ flow: 0, voice: 1 });
  change('{"flow":0.5,"voice":"loud"}');
  change('no JSON');
  const volumes = volumeStore.get();
  expect(volumes).toEqual({ flow: 0.5, voice: 1 });
  setVolume('flow', 0.5);
  expect(volumeStore.get()).toBe(volumes);
  stop();
});
