import { firstHalfChord } from '../composing/bar-chords';
import { majorSteps, modulo, scaleSteps } from '../harmony/pitch-sets';
import type { Band } from '../playing/band';
import { pitchNames } from '../tables/named-scales';

import './harmony-clock.css';

interface HarmonyClockProps {
  readonly band: Band;
  readonly onPress: () => void;
}

/** The song's cover: its scale on a clock of twelve notes, and the chord as a shape between them. */
export function HarmonyClock({ band, onPress }: HarmonyClockProps) {
  const root = band.song.use((song) => song.root);
  const scale = band.song.use((song) => song.scale);
  const tones = useTones(band);
  const steps = scaleSteps(scale) ?? majorSteps;
  return (
    <button
      type="button"
      className="vk-clock"
      aria-label="화성 시계"
      title="화성 시계 — 지금 코드, 음계(누르면 화성 서랍)"
      onClick={onPress}
    >
      <svg viewBox="-60 -60 120 120" aria-hidden>
        {tones.length > 1 && (
          <polygon points={tones.map((pitch) => Object.values(placeOf(pitch)).join()).join(' ')} />
        )}
        {pitchNames.map((name, pitch) => {
          const isIn = steps.includes(modulo(pitch - root, 12));
          const { x, y } = placeOf(pitch);
          const look = tones.includes(pitch) ? 'is-tone' : isIn ? 'is-on' : undefined;
          return (
            <circle
              key={name}
              cx={x}
              cy={y}
              r={pitch === root ? 7 : isIn ? 4.6 : 2.6}
              className={look}
            />
          );
        })}
      </svg>
    </button>
  );
}

/** The notes of the chord that sounds; before that, of the first one. */
function useTones(band: Band): readonly number[] {
  const text = band.view.use((view) => view.chord?.pitches.join(' '));
  const first = band.song.use((song) =>
    song.chord && song.prog.length > 0 ? firstHalfChord(song, 0).pitches.join(' ') : '',
  );
  const tones = text ?? first;
  return tones
    ? tones
        .split(' ')
        .map(Number)
        .sort((a, b) => a - b)
    : [];
}

/** C stands at the top, and the others go round with the hands of a clock. */
function placeOf(pitch: number): { readonly x: number; readonly y: number } {
  const angle = ((pitch * 30 - 90) * Math.PI) / 180;
  return { x: Math.round(Math.cos(angle) * 420) / 10, y: Math.round(Math.sin(angle) * 420) / 10 };
}
