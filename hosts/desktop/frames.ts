/** A message between page and shell: whatever JSON can say, and the bytes of at most one file. */
export interface Frame {
  readonly message: Readonly<Record<string, unknown>>;
  readonly bytes: Uint8Array | null;
}

// Both functions also run in the page, which gets them as text: they may use nothing from around them.

/** Four bytes for the length of the JSON text, the text, and the bytes as they are. */
export function packFrame({ message, bytes }: Frame): Uint8Array<ArrayBuffer> {
  const text = new TextEncoder().encode(JSON.stringify({ ...message, hasBytes: bytes !== null }));
  const frame = new Uint8Array(4 + text.length + (bytes?.length ?? 0));
  new DataView(frame.buffer).setUint32(0, text.length);
  frame.set(text, 4);
  if (bytes) frame.set(bytes, 4 + text.length);
  return frame;
}

/** Fails for anything that `packFrame` didn't make. */
export function readFrame(frame: Uint8Array): Frame {
  const end = 4 + new DataView(frame.buffer, frame.byteOffset, frame.byteLength).getUint32(0);
  const message: unknown = JSON.parse(new TextDecoder().decode(frame.subarray(4, end)));
  if (typeof message !== 'object' || message === null) throw new Error('This is no message.');
  const hasBytes = 'hasBytes' in message && message.hasBytes === true;
  return { message: { ...message }, bytes: hasBytes ? frame.slice(end) : null };
}
