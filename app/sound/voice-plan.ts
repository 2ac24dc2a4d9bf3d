import { elasticCues } from './cue-groups';
import type { CueNote } from './cue-note';
import { cueByName, type SoundCue } from './cues';
import type { SoundPackName } from './pack-names';
import { packByName, type Materials, type SoundPack } from './packs';
import { transformNotes, zenMaterials } from './treatments';

type Timbre = Pick<
  SoundPack,
  'waveform' | 'harmonics' | 'attack' | 'decay' | 'brightness' | 'bitDepth' | 'echo'
>;

/** Everything that decides the samples of one cue in one pack. */
export interface VoicePlan extends Timbre, Materials {
  readonly cue: string;
  readonly pack: SoundPackName;
  /** Seconds, without what the sound needs to fade. */
  readonly duration: number;
  readonly notes: readonly VoiceNote[];
  readonly noise: number;
  readonly transient: number;
  readonly panFrom: number;
  readonly panTo: number;
  readonly loop: boolean;
  readonly defaultVolume: number;
  readonly fmRatio: number;
  readonly fmDepth: number;
  readonly elasticity: number;
}

export interface VoiceNote extends CueNote {
  /** In hertz, as `endFrequency`. */
  readonly frequency: number;
  readonly endFrequency: number;
}

/** No sound that ends by itself lasts longer, its echo included. */
const longest = 1.5;
/** What the last note is given beyond its end. */
const rest = 0.02;

/** How a cue is heard through a pack. */
export function voiceCue(packName: string, cueName: string): VoicePlan {
  const cue = cueByName(cueName);
  const pack = packByName(packName);
  const { name, loop, noise = 0, transient = 0, panFrom = 0, panTo = panFrom } = cue;
  const { waveform, harmonics, attack, decay, brightness, bitDepth } = pack;
  const { fmRatio = 1, fmDepth = 0, elasticity = 0 } = pack;
  const isZen = pack.name === 'zen';

  const onset = Math.min(1, transient * (0.7 + 0.3 * pack.transient) + 0.45 * pack.transient);
  const click = loop ? onset * 0.58 : onset;
  return {
    cue: name,
    pack: pack.name,
    ...timeNotes(cue, pack),
    waveform,
    harmonics,
    attack,
    decay,
    brightness,
    bitDepth,
    echo: name === 'typing' ? Math.min(pack.echo, 0.004) : pack.echo,
    noise: isZen ? 0 : Math.min(0.42, noise * (0.55 + pack.noise) + 0.025 * pack.noise),
    transient: isZen ? Math.min(0.12, click * 0.28) : click,
    panFrom,
    panTo,
    loop,
    defaultVolume: cue.defaultVolume,
    fmRatio,
    fmDepth: fmDepth * (loop ? 0.58 : cue.category === 'reward' ? 1.12 : 1),
    elasticity: elasticity * (loop ? 0.18 : elasticCues.has(name) ? 1 : 0.36),
    ...materialsOf(name, pack),
  };
}

function timeNotes(cue: SoundCue, pack: SoundPack): Pick<VoicePlan, 'notes' | 'duration'> {
  const scale = cue.loop ? 1 : pack.duration;
  const root = cue.baseMidi + 12 * Math.log2(pack.pitch);
  const notes = transformNotes(pack.name, cue.name, cue.notes, cue.loop).map((note) => ({
    ...note,
    at: note.at * scale,
    length: note.length * scale,
    frequency: frequencyOf(root + note.semitone),
    endFrequency: frequencyOf(root + note.semitone + (note.glide ?? 0)),
  }));
  if (cue.loop) return { notes, duration: cue.duration };

  const ends = notes.map(({ at, length }) => at + length + rest);
  const duration = Math.max(cue.duration * scale, ...ends);
  const room = longest - 0.024 - 1.6 * pack.echo;
  if (duration <= room) return { notes, duration };
  const fit = (room - rest) / (duration - rest);
  return {
    notes: notes.map((note) => ({ ...note, at: note.at * fit, length: note.length * fit })),
    duration: room,
  };
}

const frequencyOf = (midi: number): number => 440 * 2 ** ((midi - 69) / 12);

function materialsOf(cue: string, { name, paper = 0, brush = 0, wood = 0, chime = 0 }: SoundPack) {
  const own = name === 'zen' ? zenMaterials(cue) : { paper: 0, brush: 0, wood: 0, chime: 0 };
  return {
    paper: paper * own.paper,
    brush: brush * own.brush,
    wood: wood * own.wood,
    chime: chime * own.chime,
  };
}
