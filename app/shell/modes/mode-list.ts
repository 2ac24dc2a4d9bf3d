import { appLog } from '~/base/app-log';
import { errorText } from '~/base/error-text';
import { fieldsOf, textsOf } from '~/base/fields';
import { makeQueue } from '~/base/queue';
import { byKorean } from '~/base/sorting';
import { createStore } from '~/base/store';
import { notice } from '~/ui/notices';
import { readVaultText } from '~/vault/files/files';
import { vaultJsonStore } from '~/vault/files/json-file';
import { vaultState, type VaultSession } from '~/vault/session';
import { appSettings } from '~/workspace/settings';

import { parseModeManifest, type ModeManifest, type ReadManifest } from './manifest';

/** A plug-in of the vault: a folder below `.vesk/modes/` with a manifest.json. */
export interface ModeEntry extends ReadManifest {
  readonly folder: string;
}

interface ModesState {
  readonly list: readonly ModeEntry[];
  /** The folders of the plug-ins that run. */
  readonly running: readonly string[];
  /** Folder → why its plug-in could not be started. */
  readonly failed: ReadonlyMap<string, string>;
}

export const noModes: ModesState = { list: [], running: [], failed: new Map() };

/** The open vault's plug-ins as they are now. */
export const modesStore = createStore(noModes);

const enabledFile = vaultJsonStore(
  '.vesk/modes.json',
  (json) => ({ enabled: textsOf(fieldsOf(json).enabled) }),
  { enabled: [] },
  { keepsBroken: true },
);

/** The folders of the plug-ins that are switched on in the vault, whether they run here or not. */
export const enabledStore = enabledFile.store;

/** Switches a plug-in on or off, for every device that has the vault. */
export async function toggleMode(folder: string): Promise<void> {
  const isOn = enabledStore.get().enabled.includes(folder);
  try {
    await enabledFile.update(({ enabled }) => {
      const others = enabled.filter((other) => other !== folder);
      return { enabled: isOn ? others : [...others, folder] };
    });
  } catch (error) {
    const reason = errorText(error);
    appLog('error', '모드', `켠 모드 목록을 저장하지 못했다 — ${reason}`);
    notice(`켠 모드 목록을 저장하지 못했어요 — ${reason}`, { tone: 'error' });
    await enabledFile.reload();
  }
}

/** Reads the list of those that are switched on anew. */
export const reloadEnabledModes = enabledFile.reload;

const manifestPath = /^\.vesk\/modes\/([^/]+)\/manifest\.json$/;

/** The folders of the plug-ins among the vault's files. */
export const modeFolders = (files: readonly string[]): readonly string[] =>
  files.flatMap((path) => manifestPath.exec(path)?.[1] ?? []).sort(byKorean);

const inOrder = makeQueue();

/** Reads the manifests of all plug-ins that the vault has. */
export const scanModes = (session: VaultSession): Promise<void> =>
  inOrder('scan', async () => {
    const folders = modeFolders(vaultState.get().files);
    const list = await Promise.all(folders.map((folder) => readEntry(folder, session)));
    if (session.isOpen) modesStore.set((modes) => ({ ...modes, list: refuseTwins(list) }));
  });

async function readEntry(folder: string, session: VaultSession): Promise<ModeEntry> {
  const path = `.vesk/modes/${folder}/manifest.json`;
  const file = await readVaultText(path, session).catch(() => null);
  if (file) return { folder, ...parseModeManifest(folder, file.text) };
  return { folder, manifest: null, legacy: false, error: 'manifest.json 이 없어요' };
}

/**
 * Lets one of several plug-ins with one id count, and tells the others why they can't run: they would take each
 * other's things away. It is the one that was switched on first, so a copy beside it doesn't end the one that runs.
 */
export function refuseTwins(list: readonly ModeEntry[]): readonly ModeEntry[] {
  const { enabled } = enabledStore.get();
  const counting = new Map<string, string>();
  for (const folder of [...enabled, ...list.map((entry) => entry.folder)]) {
    const id = list.find((entry) => entry.folder === folder)?.manifest?.id;
    if (id !== undefined && !counting.has(id)) counting.set(id, folder);
  }
  return list.map((entry) => {
    if (!entry.manifest) return entry;
    const { id } = entry.manifest;
    const twin = counting.get(id);
    const error = twin === entry.folder ? null : `${twin} 폴더의 모드와 id 가 같아요 — ${id}`;
    return error === entry.error ? entry : { ...entry, error };
  });
}

/** A plug-in that is fit to run. */
export interface UsableMode extends ModeEntry {
  readonly manifest: ModeManifest;
}

const isUsable = (entry: ModeEntry): entry is UsableMode =>
  entry.manifest !== null && entry.error === null;

/** The usable plug-ins that are switched on in the vault. */
export function enabledModes(): readonly UsableMode[] {
  const { enabled } = enabledStore.get();
  return modesStore
    .get()
    .list.filter(isUsable)
    .filter(({ folder }) => enabled.includes(folder));
}

const told = new Set<string>();
let dismissWarning: () => void = () => undefined;

/** Tells, once for each vault, that what is switched on there does not run on this device. */
export function warnModesOff({ key }: VaultSession): void {
  if (appSettings.get().modes) return dismissWarning();
  const names = enabledModes().map(({ manifest }) => manifest.name);
  if (names.length === 0 || told.has(key)) return;
  told.add(key);
  const text =
    `켜 둔 모드 ${names.join(' · ')} — 이 기기에서는 쉬고 있어요. ` +
    '설정 → 모드에서 "이 기기에서 모드 실행"을 켜면 돌아요.';
  dismissWarning = notice(text, { timeout: 9_000 });
}
