import { decodeJson } from '~/vault/files/json-file';

// Signs of JSON. In UTF-8 none of them is a part of another letter.
const quote = 0x22;
const comma = 0x2c;
const colon = 0x3a;
const backslash = 0x5c;
const openList = 0x5b;
const closeList = 0x5d;
const openObject = 0x7b;
const closeObject = 0x7d;

export const isObjectAt = (bytes: Uint8Array, at: number): boolean => bytes[at] === openObject;

/**
 * Goes through the members of the object that begins at `start`, without making anything of them: most of a large
 * file needn't be looked at. `take` gets a member's name and where its value begins, and answers where that ends.
 * Returns the object's end.
 */
export function eachMember(
  bytes: Uint8Array,
  start: number,
  take: (name: string, start: number) => number,
): number {
  let at = afterSpace(bytes, start + 1);
  if (bytes[at] === closeObject) return at + 1;
  for (;;) {
    if (bytes[at] !== quote) throw notJson(at);
    const end = endOfString(bytes, at);
    const name = String(decodeJson(bytes.subarray(at, end)));
    at = afterSpace(bytes, end);
    if (bytes[at] !== colon) throw notJson(at);
    at = afterSpace(bytes, take(name, afterSpace(bytes, at + 1)));
    if (bytes[at] === closeObject) return at + 1;
    if (bytes[at] !== comma) throw notJson(at);
    at = afterSpace(bytes, at + 1);
  }
}

const notJson = (at: number): Error => new SyntaxError(`${at}번째 바이트부터 JSON 이 아니에요`);

const isSpace = (sign: number | undefined): boolean =>
  sign === 0x20 || sign === 0x0a || sign === 0x0d || sign === 0x09;

export function afterSpace(bytes: Uint8Array, start: number): number {
  let at = start;
  while (isSpace(bytes[at])) at += 1;
  return at;
}

function endOfString(bytes: Uint8Array, start: number): number {
  let at = start + 1;
  while (at < bytes.length && bytes[at] !== quote) at += bytes[at] === backslash ? 2 : 1;
  return at + 1;
}

/** Where the value ends that begins at `start`. Only its brackets and texts are looked at. */
export function endOfValue(bytes: Uint8Array, start: number): number {
  let depth = 0;
  for (let at = start; at < bytes.length; at += 1) {
    const sign = bytes[at];
    if (sign === quote) at = endOfString(bytes, at) - 1;
    else if (sign === openList || sign === openObject) depth += 1;
    else if (depth === 0 && (sign === comma || sign === closeObject || isSpace(sign))) return at;
    else if (sign === closeList || sign === closeObject) depth -= 1;
  }
  throw new SyntaxError('JSON 이 끝나기 전에 끊겼어요');
}
