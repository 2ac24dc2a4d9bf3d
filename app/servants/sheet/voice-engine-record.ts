import { fieldsOf, numberOr, recordsOf, textOf, textsOf } from '~/base/fields';

/** What the desktop shell says of the engine with the Japanese voices. */
export interface VoiceEngineState {
  readonly state: 'missing' | 'starting' | 'running' | 'error' | 'off';
  readonly installed: boolean;
  /** What it lacks. */
  readonly missing: readonly string[];
  readonly version: string;
  /** Whether the engine that runs uses the GPU, and whether the next one is to. */
  readonly gpu: boolean;
  readonly gpuSetting: boolean;
  readonly error: string;
}

interface VoiceStyle {
  readonly id: number;
  readonly name: string;
  /** How many samples there are to hear. */
  readonly samples: number;
}

export interface VoiceSpeaker {
  readonly uuid: string;
  readonly name: string;
  /** The address of a picture, or "". */
  readonly icon: string;
  readonly styles: readonly VoiceStyle[];
}

/** A file of voices. */
export interface VoiceModel {
  readonly uuid: string;
  readonly name: string;
  readonly version: string;
  readonly license: string;
  readonly creators: readonly string[];
  readonly speakers: readonly VoiceSpeaker[];
}

const states = ['missing', 'starting', 'running', 'error'] as const;

export function readEngineState(value: unknown): VoiceEngineState {
  const fields = fieldsOf(value);
  return {
    state: states.find((state) => state === fields.state) ?? 'off',
    installed: fields.installed === true,
    missing: textsOf(fields.missing),
    version: textOf(fields.version),
    gpu: fields.gpu === true,
    gpuSetting: fields.gpuSetting === true,
    error: textOf(fields.error),
  };
}

export const readVoiceModels = (value: unknown): readonly VoiceModel[] =>
  recordsOf(value).map((model) => ({
    uuid: textOf(model.uuid),
    name: textOf(model.name),
    version: textOf(model.version),
    license: textOf(model.license),
    creators: textsOf(model.creators),
    speakers: recordsOf(model.speakers).map((speaker) => ({
      uuid: textOf(speaker.uuid),
      name: textOf(speaker.name),
      icon: textOf(speaker.icon),
      styles: recordsOf(speaker.styles).map(({ id, name, samples }) => ({
        id: numberOr(id, 0),
        name: textOf(name),
        samples: numberOr(samples, 0),
      })),
    })),
  }));
