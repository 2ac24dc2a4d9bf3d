import { decodeUtf8, encodeUtf8 } from '~/base/bytes';
import { isRecord, type Fields } from '~/base/fields';

/** A message between page and shell: whatever JSON can say, and the bytes of at most one file. */
export interface Frame {
  readonly message: Fields;
  readonly bytes: Uint8Array | null;
}

/** Four bytes for the length of the JSON text, the text, and the bytes as they are. */
export function packFrame({ message, bytes }: Frame): Uint8Array<ArrayBuffer> {
  const text = encodeUtf8(JSON.stringify({ ...message, hasBytes: bytes !== null }));
  const frame = new Uint8Array(4 + text.length + (bytes?.length ?? 0));
  new DataView(frame.buffer).setUint32(0, text.length);
  frame.set(text, 4);
  if (bytes) frame.set(bytes, 4 + text.length);
  return frame;
}

/** Fails for anything that `packFrame` didn't make. */
export function readFrame(frame: Uint8Array): Frame {
  const end = 4 + new DataView(frame.buffer, frame.byteOffset, frame.byteLength).getUint32(0);
  const message: unknown = JSON.parse(decodeUtf8(frame.subarray(4, end)).text);
  if (!isRecord(message)) throw new Error('This is no message.');
  return { message, bytes: message.hasBytes === true ? frame.subarray(end) : null };
}
