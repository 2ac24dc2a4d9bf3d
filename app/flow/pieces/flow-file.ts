import { appLog } from '~/base/app-log';
import { encodeUtf8 } from '~/base/bytes';
import { fieldsOf, numberOr, textOf } from '~/base/fields';
import { decodeJson, vaultFileStore } from '~/vault/files/json-file';

import type { KeptTempos } from '../composing/song-character';
import { afterSpace, eachMember, endOfValue, isObjectAt } from './json-members';
import { stripTempoWord } from './older-pieces';
import { pieceHead, type PieceHead } from './piece-head';

/** What lists show of a saved song, and its JSON, which is read when it is played. */
export interface KeptPiece extends PieceHead {
  readonly json: Uint8Array;
}

/** The same for a passage that was played. */
export interface KeptClip {
  readonly json: Uint8Array;
  readonly name: string;
  /** When it was kept, in ms, and how long it lasts, in seconds. */
  readonly at: number;
  readonly dur: number;
}

/** Saved songs by name, and passages by id. */
export interface FlowData {
  readonly presets: ReadonlyMap<string, KeptPiece>;
  readonly clips: ReadonlyMap<string, KeptClip>;
  /** Members that belong to somebody else, as they stand in the file. */
  readonly others: ReadonlyMap<string, Uint8Array>;
}

const emptyData: FlowData = { presets: new Map(), clips: new Map(), others: new Map() };

/**
 * The vault's songs and passages. A passage of ten minutes takes megabytes, and each change writes the whole file
 * while music plays: so entries stay the bytes that they are, and are only joined.
 */
export const flowFile = vaultFileStore<FlowData>(
  '.vesk/modes/flow/data.json',
  { read: readData, write: writeData },
  emptyData,
  {
    keepsBroken: true,
    onBroken: (reason) => appLog('warn', 'Flow', `보관함을 읽지 못했다 — ${reason}`),
    outlivesFile: ({ presets, clips }) => presets.size + clips.size > 0,
  },
);

type Members = Map<string, Uint8Array>;

async function readData(bytes: Uint8Array): Promise<FlowData> {
  const start = afterSpace(bytes, 0);
  if (!isObjectAt(bytes, start)) {
    decodeJson(bytes);
    return emptyData;
  }
  const presets: Members = new Map();
  const clips: Members = new Map();
  const others: Members = new Map();
  const keepIn = (members: Members) => (name: string, from: number) => {
    const end = endOfValue(bytes, from);
    members.set(name, bytes.subarray(from, end));
    return end;
  };
  const end = eachMember(bytes, start, (name, from) => {
    const own = name === 'presets' ? presets : name === 'clips' ? clips : undefined;
    return own && isObjectAt(bytes, from)
      ? eachMember(bytes, from, keepIn(own))
      : keepIn(others)(name, from);
  });
  if (afterSpace(bytes, end) < bytes.length) throw new SyntaxError('JSON 뒤에 다른 것이 있어요');
  for (const other of others.values()) decodeJson(other);
  // What should have been an object counts as an empty one.
  others.delete('presets');
  others.delete('clips');
  const known = flowFile.store.get();
  return {
    presets: withNewNames(await readEntries(presets, known.presets, keptPiece)),
    clips: await readEntries(clips, known.clips, keptClip),
    others,
  };
}

/** For how many ms at a time entries are read: music may be playing. */
const longestStretch = 12;

/** What was read before isn't read again. */
async function readEntries<Entry extends { readonly json: Uint8Array }>(
  members: Members,
  known: ReadonlyMap<string, Entry>,
  read: (json: Uint8Array) => Entry,
): Promise<ReadonlyMap<string, Entry>> {
  const entries = new Map<string, Entry>();
  let begun = performance.now();
  for (const [name, json] of members) {
    const before = known.get(name);
    entries.set(name, before && isSame(before.json, json) ? before : read(json));
    if (performance.now() - begun < longestStretch) continue;
    await new Promise((resolve) => setTimeout(resolve));
    begun = performance.now();
  }
  return entries;
}

export function isSame(one: Uint8Array, other: Uint8Array): boolean {
  if (one.length !== other.length) return false;
  for (let at = 0; at < one.length; at += 1) if (one[at] !== other[at]) return false;
  return true;
}

export const keptPiece = (json: Uint8Array): KeptPiece => ({
  ...pieceHead(decodeJson(json)),
  json,
});

export function keptClip(json: Uint8Array): KeptClip {
  const { name, at, dur } = fieldsOf(decodeJson(json));
  return { json, name: textOf(name), at: numberOr(at, 0), dur: numberOr(dur, 0) };
}

/** Older versions put the tempo before a piece's name. */
function withNewNames(pieces: ReadonlyMap<string, KeptPiece>): ReadonlyMap<string, KeptPiece> {
  const renamed = new Map<string, KeptPiece>();
  for (const [name, piece] of pieces) {
    const bare = stripTempoWord(name);
    const isTaken = (other: string) => renamed.has(other) || (other !== name && pieces.has(other));
    renamed.set(freeName(bare, isTaken), piece);
  }
  return renamed;
}

/** The name, or the first of "name (2)", "name (3)" that isn't taken. */
export function freeName(name: string, isTaken: (name: string) => boolean): string {
  let free = name;
  for (let count = 2; isTaken(free); count += 1) free = `${name} (${count})`;
  return free;
}

function writeData({ presets, clips, others }: FlowData): Uint8Array {
  const parts: Uint8Array[] = [];
  const add = (text: string) => parts.push(encodeUtf8(text));
  const addEntries = (entries: ReadonlyMap<string, { readonly json: Uint8Array }>) => {
    let before = '{';
    for (const [name, { json }] of entries) {
      add(`${before}\n    ${JSON.stringify(name)}: `);
      parts.push(json);
      before = ',';
    }
    add(entries.size > 0 ? '\n  }' : '{}');
  };
  add('{\n  "presets": ');
  addEntries(presets);
  add(',\n  "clips": ');
  addEntries(clips);
  for (const [name, json] of others) {
    add(`,\n  ${JSON.stringify(name)}: `);
    parts.push(json);
  }
  add('\n}\n');
  return joined(parts);
}

function joined(parts: readonly Uint8Array[]): Uint8Array {
  const all = new Uint8Array(parts.reduce((sum, { length }) => sum + length, 0));
  let at = 0;
  for (const part of parts) {
    all.set(part, at);
    at += part.length;
  }
  return all;
}

/** The tempos of the songs that were kept, by mood. */
export function keptTempos(): KeptTempos {
  const tempos = new Map<string, number[]>();
  for (const { mood, bpm } of flowFile.store.get().presets.values()) {
    if (mood) tempos.set(mood, [...(tempos.get(mood) ?? []), bpm]);
  }
  return tempos;
}
