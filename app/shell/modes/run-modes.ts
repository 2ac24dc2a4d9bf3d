import { appLog } from '~/base/app-log';
import { desktopShell } from '~/base/desktop-door';
import { joinStops } from '~/base/join-stops';
import { modeErrorText } from '~/base/mode-errors';
import { endsInTime } from '~/base/patience';
import { makeQueue } from '~/base/queue';
import { closeOwnerLayers } from '~/ui/layers';
import { notice } from '~/ui/notices';
import { onAppChange, onExternalChange, onLeaving, onStaying } from '~/vault/changes';
import { relistVault } from '~/vault/files/file-list';
import { currentSession, openSession, vaultState, type VaultSession } from '~/vault/session';
import { dropModeEntries } from '~/workspace/mode-registry';
import { appSettings } from '~/workspace/settings';
import { setStyleLayer } from '~/workspace/look/style-layers';

import {
  askAboutScripts,
  followVerdicts,
  forgetRefusal,
  mayRunScript,
  noteAnswer,
} from './mode-consent';
import { followFailures } from './mode-failures';
import {
  enabledModes,
  enabledStore,
  modeFolders,
  modesStore,
  noModes,
  refuseTwins,
  reloadEnabledModes,
  scanModes,
  warnModesOff,
  type UsableMode,
} from './mode-list';
import { ModeRun } from './mode-run';
import { readModeSource, type ModeSource } from './mode-source';
import { noteStart } from './mode-starts';

/** Folder → its plug-in, from the moment in which it begins to start. */
const runs = new Map<string, ModeRun>();
const inOrder = makeQueue();

/** The open vault, until the user begins to leave it. */
let followed: VaultSession | null = null;
let left: VaultSession | null = null;

/** For how long others wait for a plug-in that doesn't finish starting or cleaning up. */
const longestStep = 5_000;

/** The plug-ins that should run in this vault now. */
const wantedModes = (session: VaultSession | null): readonly UsableMode[] =>
  session !== null && session === followed && appSettings.get().modes
    ? enabledModes().filter(({ manifest }) => !manifest.isDesktopOnly || desktopShell())
    : [];

/** Ends the plug-ins that should not run any more, then starts those that should. */
export function reconcileModes(): Promise<void> {
  if (followed) warnModesOff(followed);
  const wanted = new Map(
    wantedModes(followed).map(({ folder, manifest }) => [folder, manifest.id]),
  );
  // At once: one that never finishes starting must not keep its own end waiting.
  for (const run of [...runs.values()]) {
    if (wanted.get(run.folder) !== run.manifest.id) void stopMode(run);
  }
  return inOrder('modes', startWanted);
}

async function startWanted(): Promise<void> {
  const session = followed;
  if (!session) return;
  await askAboutWanted(session);
  const tried = new Set<string>();
  for (;;) {
    // Looked up anew, since what is wanted changes while others start.
    const next = wantedModes(session).find(({ folder }) => !runs.has(folder) && !tried.has(folder));
    if (!next) return;
    tried.add(next.folder);
    const run = await allowedRun(session, next);
    if (run) await endsInTime(Promise.race([startMode(run), run.ended]), longestStep);
  }
}

/** Has the user decide about the plug-ins that are about to start, all at once. */
async function askAboutWanted(session: VaultSession): Promise<void> {
  const waiting = wantedModes(session).filter(({ folder }) => !runs.has(folder));
  const scripts = await Promise.all(
    waiting.map(async ({ folder, manifest: { name } }) => {
      const { hash } = await readModeSource(folder, session).catch(() => noSource);
      return { folder, name, hash };
    }),
  );
  await askAboutScripts(
    session,
    scripts.filter(({ hash }) => hash !== ''),
  );
}

const noSource: ModeSource = { script: null, styles: null, hash: '', stamp: '' };

/** Begins a run of the plug-in as it is now, unless that is not what the user allowed. */
async function allowedRun(
  session: VaultSession,
  { folder, manifest }: UsableMode,
): Promise<ModeRun | null> {
  const source = await readModeSource(folder, session).catch(() => noSource);
  const script = { folder, hash: source.hash };
  if (source.script !== null && !(await mayRunScript(session, script))) return null;
  const isWanted = wantedModes(session).some((mode) => mode.folder === folder);
  if (!isWanted || runs.has(folder)) return null;
  const run = new ModeRun(folder, manifest, session, source);
  runs.set(folder, run);
  return run;
}

const missingScript = 'main.js 가 없어요';

async function startMode(run: ModeRun): Promise<void> {
  const { folder, manifest, source } = run;
  try {
    if (source.script === null) throw new Error(missingScript);
    const { runScript } = await import('./mode-script');
    if (run.isOver) return;
    await runScript(run, source.script).finally(noteStart(run.session, folder));
    if (run.isOver) return;
    setStyleLayer('mode', folder, source.styles);
    showStart(folder, null);
    appLog('info', '모드', `켰다 — ${manifest.name} ${manifest.version}`);
  } catch (error) {
    if (run.isOver) return;
    void stopMode(run);
    const reason = modeErrorText(error);
    showStart(folder, reason);
    appLog('error', '모드', `${manifest.name} 을 켜지 못했다 — ${reason}`);
    if (source.script === null) return;
    notice(`모드 ${manifest.name} 을 켜지 못했어요 — ${reason}`, { tone: 'error' });
  }
}

function showStart(folder: string, failure: string | null): void {
  modesStore.set((modes) => {
    const failed = new Map(modes.failed);
    failed.delete(folder);
    if (failure === null) return { ...modes, failed, running: [...modes.running, folder] };
    return { ...modes, failed: failed.set(folder, failure) };
  });
}

/** Ends a run at once. Completes with its clean-ups, for which the next start waits, too. */
function stopMode(run: ModeRun): Promise<unknown> {
  const { folder, manifest } = run;
  runs.delete(folder);
  const cleaned = endsInTime(run.end(), longestStep);
  void inOrder('modes', () => cleaned);
  dropModeEntries(manifest.id);
  closeOwnerLayers(manifest.id);
  setStyleLayer('mode', folder, null);
  modesStore.set((modes) => ({
    ...modes,
    running: modes.running.filter((other) => other !== folder),
  }));
  return cleaned;
}

const stopAll = (): Promise<unknown> => Promise.all([...runs.values()].map(stopMode));

/** Reads everything about the vault's plug-ins anew, and starts them afresh. */
export async function reloadModes(): Promise<void> {
  const session = openSession();
  // The press is an answer, too: browsers don't tell which files the user has edited.
  const { running, failed } = modesStore.get();
  noteAnswer(session, [...running, ...failed.keys()], true);
  await stopAll();
  await Promise.all([relistVault(session), reloadEnabledModes()]);
  await scanModes(session);
  await reconcileModes();
}

/** Lets plug-ins run on this device, or not. The user is asked again about a vault that they refused. */
export function setModesOnDevice(modes: boolean): void {
  if (modes) forgetRefusal(vaultState.get().key);
  appSettings.set((settings) => ({ ...settings, modes }));
  void reconcileModes();
}

const modeFile = /^\.vesk\/modes\/([^/]+)\/(?:manifest\.json|main\.js|styles\.css)$/;

/** Runs the open vault's plug-ins, and follows whatever decides about them. */
export function startModes(): () => void {
  let manifests = '';
  const look = async (session: VaultSession) => {
    await scanModes(session);
    await reconcileModes();
  };
  const followVault = () => {
    const { phase, files } = vaultState.get();
    const session = phase === 'ready' && currentSession() !== left ? currentSession() : null;
    const found = modeFolders(files).join('\n');
    if (session === followed && found === manifests) return;
    manifests = found;
    if (session !== followed) {
      followed = session;
      void stopAll();
      modesStore.set(noModes);
    }
    if (session) void look(session);
  };
  const hear = async (paths: readonly string[] | null) => {
    const folders = paths?.flatMap((path) => modeFile.exec(path)?.[1] ?? []);
    if (!followed || folders?.length === 0) return;
    const session = followed;
    await stopEdited([...runs.values()].filter(({ folder }) => folders?.includes(folder) ?? true));
    await look(session);
  };
  const stopFollowing = joinStops([
    vaultState.subscribe(followVault),
    enabledStore.subscribe(() => {
      modesStore.set((modes) => ({ ...modes, list: refuseTwins(modes.list) }));
      void reconcileModes();
    }),
    followVerdicts(() => void reconcileModes()),
    followFailures(),
    onExternalChange((paths) => void hear(paths)),
    onAppChange((paths) => void hear(paths)),
    // Their clean-ups may still write into the vault.
    onLeaving(async (session) => {
      left = session;
      const stopped = stopAll();
      followVault();
      await stopped;
    }),
    onStaying(() => {
      left = null;
      followVault();
    }),
  ]);
  followVault();
  return () => {
    stopFollowing();
    followed = null;
    void stopAll();
  };
}

async function stopEdited(suspects: readonly ModeRun[]): Promise<void> {
  await Promise.all(
    suspects.map(async (run) => {
      const source = await readModeSource(run.folder, run.session).catch(() => null);
      if (!source || source.stamp === run.source.stamp || run.isOver) return;
      void stopMode(run);
    }),
  );
}
