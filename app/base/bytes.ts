const encoder = new TextEncoder();
const strictDecoder = new TextDecoder('utf-8', { fatal: true });
const lenientDecoder = new TextDecoder('utf-8');

export const encodeUtf8 = (text: string): Uint8Array<ArrayBuffer> => encoder.encode(text);

interface DecodedText {
  /** Without a byte-order mark. */
  readonly text: string;
  readonly bom: boolean;
  /** The bytes are not UTF-8: the text holds U+FFFD, and writing it back would lose what stood there. */
  readonly damaged: boolean;
}

export function decodeUtf8(bytes: Uint8Array): DecodedText {
  const bom = bytes[0] === 0xef && bytes[1] === 0xbb && bytes[2] === 0xbf;
  try {
    return { text: strictDecoder.decode(bytes), bom, damaged: false };
  } catch {
    return { text: lenientDecoder.decode(bytes), bom, damaged: true };
  }
}

/** The SHA-256 digest of exactly these bytes, as 64 lower-case hexadecimal characters. */
export async function sha256Hex(bytes: Uint8Array): Promise<string> {
  // Web Crypto takes no view on shared memory; a copy is a plain one.
  const plain = bytes.buffer instanceof ArrayBuffer ? bytes : new Uint8Array(bytes);
  const digest = await crypto.subtle.digest('SHA-256', plain as Uint8Array<ArrayBuffer>);
  return toHex(digest);
}

/** The bytes as lower-case hexadecimal characters, two for each. */
export function toHex(bytes: ArrayBuffer): string {
  let text = '';
  for (const byte of new Uint8Array(bytes)) text += byte.toString(16).padStart(2, '0');
  return text;
}

/** The bytes as standard base64, for whatever carries text only. */
export function toBase64(bytes: Uint8Array): string {
  let text = '';
  // A call takes no more than so many arguments.
  for (let at = 0; at < bytes.length; at += 32_768) {
    text += Reflect.apply(String.fromCharCode, null, bytes.subarray(at, at + 32_768));
  }
  return btoa(text);
}

export function fromBase64(text: string): Uint8Array<ArrayBuffer> {
  const letters = atob(text);
  const bytes = new Uint8Array(letters.length);
  // `Uint8Array.from` takes ten times as long.
  for (let at = 0; at < letters.length; at++) bytes[at] = letters.charCodeAt(at);
  return bytes;
}
