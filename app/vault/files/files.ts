import { decodeUtf8, encodeUtf8, sha256Hex } from '~/base/bytes';

import type { SaveId } from '../back-ends/back-end';
import { runBeforeChange, tellAppChange, tellSilentWrite } from '../changes';
import { openSession } from '../session';
import { changeFileList, checkRoom } from './file-list';
import { noteFileTimes } from './file-times';

/** A file read as text. The hash is the token for the next write of the same file. */
export interface VaultText {
  /** Without a byte-order mark, with the file's own line ends. */
  readonly text: string;
  readonly hash: string;
  readonly bom: boolean;
  /** The file is not UTF-8. Its text can be shown; writing over it is refused. */
  readonly damaged: boolean;
}

// Hashes of contents that were read as text but hold something else, so that no writer of text can
// replace them by what the decoder made of them.
const damagedContents = new Set<string>();

export const readVaultBytes = async (
  path: string,
  session = openSession(),
): Promise<Uint8Array | null> => session.vault.read(path);

/** The file's text, or null when it is missing. */
export async function readVaultText(
  path: string,
  session = openSession(),
): Promise<VaultText | null> {
  const bytes = await session.vault.read(path);
  if (!bytes) return null;
  const hash = await sha256Hex(bytes);
  const decoded = decodeUtf8(bytes);
  if (decoded.damaged) damagedContents.add(hash);
  return { ...decoded, hash };
}

/**
 * Writes a file as an edit of the user's and returns the new hash. `expected` is the hash last read,
 * or null when the file must not exist; otherwise it fails with FILE_CHANGED and writes nothing. `save` is
 * how a shell notes it.
 */
export async function writeVaultText(
  path: string,
  text: string,
  expected: string | null,
  session = openSession(),
  save?: SaveId,
): Promise<string> {
  if (expected !== null && damagedContents.has(expected)) {
    throw new Error(
      'UTF-8로 적힌 파일이 아니라서 고칠 수 없어요. 원래 글자가 깨지지 않게 그대로 뒀어요.',
    );
  }
  if (expected === null) checkRoom(path);
  const bytes = encodeUtf8(text);
  await runBeforeChange(session, [path]);
  await session.vault.write(path, bytes, expected, save);
  if (session.isOpen) {
    noteFileTimes([[path, Date.now()]]);
    changeFileList(session, { add: [path] });
    tellAppChange([path]);
  }
  return sha256Hex(bytes);
}

/** Writes a data file that doesn't count as an edit: no hooks before it, no change of the file list. */
export async function writeVaultBytes(
  path: string,
  bytes: Uint8Array,
  expected: string | null,
  session = openSession(),
): Promise<string> {
  await session.vault.write(path, bytes, expected);
  if (session.isOpen) tellSilentWrite(path);
  return sha256Hex(bytes);
}
