import { expect, it } from 'vitest';

import { createSoundPreferences } from './sound-preferences';

const storageWith = (saved: string | null) => {
  const storage = {
    saved,
    getItem: () => storage.saved,
    setItem: (_key: string, text: string) => void (storage.saved = text),
  };
  return storage;
};

it.each([
  [null, 'minimal', 1, true],
  ['{"pack":"zen","volume":0.4,"enabled":false}', 'zen', 0.4, false],
  ['{"pack":"brass","volume":7,"enabled":"no"}', 'minimal', 1, true],
  ['{"pack":"soft","volume":-3}', 'soft', 0, true],
  ['null', 'minimal', 1, true],
  ['{"pack":', 'minimal', 1, true],
])('reads %s field by field', (saved, pack, volume, enabled) => {
  const choices = createSoundPreferences({ preferences: { storage: storageWith(saved) } });
  expect([choices.getPack(), choices.getVolume(), choices.isEnabled()]).toEqual([
    pack,
    volume,
    enabled,
  ]);
});

it('remembers every change at once, and goes on where nothing can be remembered', () => {
  const storage = storageWith(null);
  const choices = createSoundPreferences({ preferences: { storage } });
  choices.setPack('glass');
  choices.setVolume(0.5);
  choices.setVolume(NaN);
  choices.setEnabled(false);
  expect(JSON.parse(storage.saved ?? '')).toEqual({ pack: 'glass', volume: 0.5, enabled: false });

  const full = {
    getItem: () => null,
    setItem() {
      throw new DOMException('full', 'QuotaExceededError');
    },
  };
  const forgetful = createSoundPreferences({ preferences: { storage: full } });
  forgetful.setVolume(0.25);
  expect(forgetful.getVolume()).toBe(0.25);
});
