import { sixteenBits } from './wav-file';

declare abstract class AudioWorkletProcessor {
  readonly port: MessagePort;
}
declare function registerProcessor(
  name: string,
  processor: new () => AudioWorkletProcessor & {
    process: (inputs: readonly (readonly Float32Array[])[]) => boolean;
  },
): void;

/** What the audio thread hands over at once: two thirds of a second. */
const blockFrames = 32_768;
/** What it is asked for at once. */
const quantum = 128;

// Collects what it hears, left and right in turn. Any message ends it; then the last block comes, and null.
registerProcessor(
  'vesk-recording',
  class extends AudioWorkletProcessor {
    block = new Int16Array(2 * blockFrames);
    filled = 0;
    isOver = false;

    constructor() {
      super();
      this.port.onmessage = () => {
        this.isOver = true;
        this.handOver();
        this.port.postMessage(null);
      };
    }

    handOver(): void {
      const block = this.block.slice(0, this.filled);
      this.port.postMessage(block, [block.buffer]);
      this.filled = 0;
    }

    process([input = []]: readonly (readonly Float32Array[])[]): boolean {
      if (this.isOver) return false;
      // While nothing sounds there may be no channel.
      const [left, right = left] = input;
      for (let frame = 0; frame < quantum; frame += 1) {
        this.block[this.filled] = sixteenBits(left?.[frame] ?? 0);
        this.block[this.filled + 1] = sixteenBits(right?.[frame] ?? 0);
        this.filled += 2;
      }
      if (this.filled === this.block.length) this.handOver();
      return true;
    }
  },
);
