import { minute } from '~/base/durations';
import { clamp } from '~/base/numbers';

import { labStore } from '../song/device-choices';
import { playOf, type Band } from './band';
import { followContext } from './listening-context';
import { pinkSource } from './pink-noise';
import { shuffledIds } from './section-change';
import { followsArc } from './song-form';
import { tensionBar } from './tension-curve';

/** Once a bar: the music grows denser or thinner, and while it is thin some nodes rest. */
export function breathe(band: Band): void {
  const { breath, tension } = band;
  const lab = labStore.get();
  const { sway } = band.song.get();
  if (lab.context) followContext(band);
  if (lab.adapt) watchTyping(band);
  if (lab.pink) drift(band);
  if (followsArc(band) || band.conductor.get().plan) {
    tensionBar(band);
    breath.target = clamp(0.12 + 0.82 * tension.level, 0, 1);
    breath.left = 99;
  } else if (sway <= 0) {
    breath.density += (0.5 - breath.density) * 0.5;
    breath.resting = new Set();
    return;
  } else {
    breath.left -= 1;
    if (breath.left <= 0) turnBreath(band, sway);
  }
  breath.density += (breath.target - breath.density) * 0.4;
  breath.resting = restingNodes(band);
}

function watchTyping({ typing, world }: Band): void {
  const since = world.now() - minute;
  typing.hits = typing.hits.filter((time) => time >= since);
  typing.level += (clamp(typing.hits.length / 30, 0, 1) - typing.level) * 0.3;
}

/** Lets the volumes and the pace of change wander. */
function drift(band: Band): void {
  const { pink, draws } = band;
  pink.evolution ??= pinkSource(draws.random);
  pink.evolutionPace = clamp(1 + 0.9 * pink.evolution(), 0.1, 2);
  for (const { id } of band.song.get().nodes) {
    const play = playOf(band, id);
    play.pinkNoise ??= pinkSource(draws.random);
    play.drift = 1 + 0.22 * play.pinkNoise();
  }
}

function turnBreath({ breath, draws, pink, typing, listening }: Band, sway: number): void {
  const { pink: isPink, adapt, context } = labStore.get();
  if (isPink) {
    pink.breath ??= pinkSource(draws.random);
    breath.target = clamp(0.5 + sway * 0.5 * pink.breath(), 0, 1);
    breath.left = 1 + Math.floor(draws.random() * 3);
  } else {
    const back = breath.density >= 0.5 ? -1 : 1;
    const direction = draws.random() < 0.75 ? back : -back;
    breath.target = clamp(0.5 + direction * sway * (0.35 + draws.random() * 0.65) * 0.5, 0, 1);
    breath.left = 2 + Math.floor(draws.random() * 5);
  }
  if (adapt) breath.target = clamp(breath.target + (typing.level - 0.3) * 0.3, 0, 1);
  if (context) breath.target = clamp(breath.target + (listening.get().energy - 0.5) * 0.5, 0, 1);
}

/** The fastest nodes rest first; two go on always. */
function restingNodes({ song, breath: { density } }: Band): ReadonlySet<number> {
  const awake = song.get().nodes.filter(({ mute }) => !mute);
  const share = density < 0.4 ? ((0.4 - density) / 0.4) * 0.6 : 0;
  const count = Math.min(Math.max(0, awake.length - 2), Math.round(share * awake.length));
  const division = new Map(awake.map(({ id, div }) => [id, div]));
  return new Set(
    shuffledIds(awake, 97)
      .sort((a, b) => (division.get(b) ?? 0) - (division.get(a) ?? 0))
      .slice(0, count),
  );
}
