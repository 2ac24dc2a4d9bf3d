import { clamp } from '../harmony/pitch-sets';
import { labStore } from '../song/device-choices';
import { playOf, type Band } from './band';
import { followContext } from './listening-context';
import { pinkSource } from './pink-noise';
import { shuffledIds } from './section-change';
import { arcOn } from './song-form';
import { tensionBar } from './tension-curve';

/** Once a bar: the music grows denser or thinner, and while it is thin some nodes rest. */
export function breathe(band: Band): void {
  const { breath, tension } = band;
  const lab = labStore.get();
  const { sway } = band.song.get();
  if (lab.context) followContext(band);
  if (lab.adapt) watchTyping(band);
  if (lab.pink) drift(band);
  if (arcOn(band) || band.conductor.get().plan) {
    tensionBar(band);
    breath.target = clamp(0.12 + 0.82 * tension.T, 0, 1);
    breath.left = 99;
  } else if (sway <= 0) {
    breath.v += (0.5 - breath.v) * 0.5;
    breath.rest = new Set();
    return;
  } else {
    breath.left -= 1;
    if (breath.left <= 0) turnBreath(band, sway);
  }
  breath.v += (breath.target - breath.v) * 0.4;
  breath.rest = restingNodes(band);
}

function watchTyping({ typing, world }: Band): void {
  const since = world.now() - 60_000;
  typing.hits = typing.hits.filter((time) => time >= since);
  typing.level += (clamp(typing.hits.length / 30, 0, 1) - typing.level) * 0.3;
}

/** Lets the volumes and the pace of change wander. */
function drift(band: Band): void {
  const { pink, draws } = band;
  pink.evo ??= pinkSource(draws.R);
  pink.evoK = clamp(1 + 0.9 * pink.evo(), 0.1, 2);
  for (const { id } of band.song.get().nodes) {
    const play = playOf(band, id);
    play.pk ??= pinkSource(draws.R);
    play.drift = 1 + 0.22 * play.pk();
  }
}

function turnBreath({ breath, draws, pink, typing, listening }: Band, sway: number): void {
  const { pink: isPink, adapt, context } = labStore.get();
  if (isPink) {
    pink.breath ??= pinkSource(draws.R);
    breath.target = clamp(0.5 + sway * 0.5 * pink.breath(), 0, 1);
    breath.left = 1 + Math.floor(draws.R() * 3);
  } else {
    const back = breath.v >= 0.5 ? -1 : 1;
    const direction = draws.R() < 0.75 ? back : -back;
    breath.target = clamp(0.5 + direction * sway * (0.35 + draws.R() * 0.65) * 0.5, 0, 1);
    breath.left = 2 + Math.floor(draws.R() * 5);
  }
  if (adapt) breath.target = clamp(breath.target + (typing.level - 0.3) * 0.3, 0, 1);
  if (context) breath.target = clamp(breath.target + (listening.get().energy - 0.5) * 0.5, 0, 1);
}

/** The fastest nodes rest first; two go on always. */
function restingNodes({ song, breath: { v } }: Band): ReadonlySet<number> {
  const awake = song.get().nodes.filter(({ mute }) => !mute);
  const share = v < 0.4 ? ((0.4 - v) / 0.4) * 0.6 : 0;
  const count = Math.min(Math.max(0, awake.length - 2), Math.round(share * awake.length));
  const division = new Map(awake.map(({ id, div }) => [id, div]));
  return new Set(
    shuffledIds(awake, 97)
      .sort((a, b) => (division.get(b) ?? 0) - (division.get(a) ?? 0))
      .slice(0, count),
  );
}
