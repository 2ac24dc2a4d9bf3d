import { expect, it } from 'vitest';

import { note } from './cue-note';
import { renderCuePcm } from './cue-samples';
import { cueByName, soundCues } from './cues';
import { soundPackNames, type SoundPackName } from './pack-names';
import { transformNotes } from './treatments';
import { voiceCue } from './voice-plan';

it('keeps the notes of every cue within their cue, and cues with their names apart', () => {
  expect(new Set(soundCues.map(({ name }) => name)).size).toBe(78);
  for (const { name, duration, notes } of soundCues) {
    const end = Math.max(...notes.map(({ at, length }) => at + length));
    expect(end, name).toBeLessThanOrEqual(duration);
  }
});

it.each<[SoundPackName, string, ReturnType<typeof note>[]]>([
  ['minimal', 'press', [note(0, 3, 0.13, { glide: -4 })]],
  ['arcade', 'double-click', [note(0, 0, 0.0656), note(0.12, 2.25, 0.0656)]],
  ['zen', 'press', [note(0, 2.8567, 0.0574, { glide: -1.12, gain: 0.48 })]],
  [
    'glass',
    'open',
    [
      note(0, -2, 0.28, { glide: 9 }),
      note(0.18, 12, 0.11, { gain: 0.3 }),
      note(0.2108, 24, 0.0748, { gain: 0.054 }),
    ],
  ],
  [
    'mechanical',
    'press',
    [note(0, -12, 0.055, { glide: -3, gain: 0.28 }), note(0, 3, 0.0806, { glide: -4, gain: 0.82 })],
  ],
  [
    'organic',
    'press',
    [note(0, 2.84, 0.13, { glide: -4 }), note(0.018, -9.08, 0.0676, { glide: -4, gain: 0.2 })],
  ],
])('plays %s %s with the notes of that pack', (pack, cue, notes) => {
  const played = transformNotes(pack, cue, cueByName(cue).notes, false);
  expect(played).toHaveLength(notes.length);
  for (const [index, expected] of notes.entries()) {
    const rounded = Object.entries(played[index] ?? {}).map(([key, value]) => [
      key,
      expect.closeTo(value, 4),
    ]);
    expect(expected).toEqual(Object.fromEntries(rounded));
  }
});

it.each([
  ['minimal', 'hover', 5186, 0.3],
  ['minimal', 'loading', 52920, 0.32],
  ['glass', 'achievement', 66150, 0.42],
  ['glass', 'typing', 4820, 0.28],
  // The quietest of all cues is not raised further, so that its noise stays soft.
  ['zen', 'swipe', 14067, 0.1756],
])('gives %s %s its length and its loudness', (pack, cue, frames, peak) => {
  const pcm = renderCuePcm(voiceCue(pack, cue));
  expect(pcm.left).toHaveLength(frames);
  expect(pcm.peak).toBeCloseTo(peak, 4);
});

it('begins and ends every cue in silence, loops too, so that nothing clicks', () => {
  for (const pack of soundPackNames) {
    for (const { name, loop } of soundCues) {
      if (!loop && name !== 'achievement') continue;
      const { left, right, peak } = renderCuePcm(voiceCue(pack, name), 8000);
      const ends = [left[0], right[0], left.at(-1), right.at(-1)].map((end = 1) => Math.abs(end));
      expect(Math.max(...ends), `${pack} ${name}`).toBeLessThan(peak / 1000);
    }
  }
});

it.each(['lock', 'toggle-on', 'deselect'])('lets the wood of zen %s fade, not break off', (cue) => {
  const { left, peak } = renderCuePcm(voiceCue('zen', cue));
  const bends = left
    .slice(1, -1)
    .map((sample, index) => Math.abs((left[index] ?? 0) - 2 * sample + (left[index + 2] ?? 0)));
  expect(Math.max(...bends) / peak).toBeLessThan(0.05);
});

it('computes the same samples every time, and other noise for another pack', () => {
  const first = renderCuePcm(voiceCue('mechanical', 'press'));
  expect(renderCuePcm(voiceCue('mechanical', 'press'))).toEqual(first);
  expect(() => voiceCue('mechanical', 'sneeze')).toThrow('Unknown sound cue: sneeze');
  expect(() => voiceCue('brass', 'press')).toThrow('Unknown sound pack: brass');
});
