import { Turntable } from './turntable';

declare abstract class AudioWorkletProcessor {
  readonly port: MessagePort;
}
declare const sampleRate: number;
declare function registerProcessor(
  name: string,
  processor: new () => AudioWorkletProcessor & {
    process: (
      inputs: readonly (readonly Float32Array[])[],
      outputs: readonly (readonly Float32Array[])[],
    ) => boolean;
  },
): void;

/** What a hand does to the record. */
export interface HandMove {
  readonly hold?: boolean;
  /** The speed, while it is held. */
  readonly rate?: number;
}

/** What the audio thread asks for at once. */
const quantum = 128;

registerProcessor(
  'vk-scratch',
  class extends AudioWorkletProcessor {
    record = new Turntable(sampleRate);

    constructor() {
      super();
      this.port.onmessage = ({ data: { hold, rate } }: MessageEvent<HandMove>) => {
        if (hold !== undefined) this.record.hold(hold);
        if (rate !== undefined) this.record.turn(rate);
      };
    }

    process(
      [input = []]: readonly (readonly Float32Array[])[],
      [output = []]: readonly (readonly Float32Array[])[],
    ): boolean {
      this.record.play(input, output, quantum);
      return true;
    }
  },
);
