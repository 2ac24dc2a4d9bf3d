/** A sample from -1 to 1 as a number of 16 bits. */
export const sixteenBits = (value: number): number =>
  Math.round(Math.min(1, Math.max(-1, value)) * 32_767);

const headerBytes = 44;

/** The head of a WAV file whose samples of 16 bits take so many bytes. */
export function wavHead(
  channels: number,
  sampleRate: number,
  bytes: number,
): Uint8Array<ArrayBuffer> {
  const head = new DataView(new ArrayBuffer(headerBytes));
  const text = (at: number, word: string) => {
    for (let i = 0; i < word.length; i += 1) head.setUint8(at + i, word.charCodeAt(i));
  };
  // A file of more than 4 GB can't say how long it is; players read such a one to its end.
  const size = (value: number) => Math.min(value, 0xffff_ffff);
  text(0, 'RIFF');
  head.setUint32(4, size(headerBytes - 8 + bytes), true);
  text(8, 'WAVEfmt ');
  head.setUint32(16, 16, true);
  head.setUint16(20, 1, true);
  head.setUint16(22, channels, true);
  head.setUint32(24, sampleRate, true);
  head.setUint32(28, sampleRate * channels * 2, true);
  head.setUint16(32, channels * 2, true);
  head.setUint16(34, 16, true);
  text(36, 'data');
  head.setUint32(40, size(bytes), true);
  return new Uint8Array(head.buffer);
}

/** The channels, all of one length, as a WAV file. */
export function writeWav(
  channels: readonly Float32Array[],
  sampleRate: number,
): Uint8Array<ArrayBuffer> {
  const frames = channels[0]?.length ?? 0;
  const bytes = frames * channels.length * 2;
  const file = new Uint8Array(headerBytes + bytes);
  file.set(wavHead(channels.length, sampleRate, bytes));
  const samples = new DataView(file.buffer, headerBytes);
  for (const [place, channel] of channels.entries()) {
    for (let frame = 0; frame < frames; frame += 1) {
      const at = (frame * channels.length + place) * 2;
      samples.setInt16(at, sixteenBits(channel[frame] ?? 0), true);
    }
  }
  return file;
}
