import { parseFrontMatter } from '~/grammar/front-matter';

import type { MemoryVault } from '../back-ends/test-memory-vault';
import { onLeaving, onRename } from '../changes';
import { startJsonFiles } from '../files/json-file';
import { closeVault, openVault } from '../opening/open-vault';
import { currentSession, endSession, vaultState, type VaultSession } from '../session';
import { startVersions } from '../versions/start-versions';
import { versionsStore } from '../versions/version-log';
import { giveUpUnsaved, startDocuments, unsavedDocs } from '../documents/documents';
import { storedRecords } from '../documents/unsaved-records';
import { StormScreen } from './storm-screen';
import { tallyWords, type StormEnd } from './storm-tally';
import { pass, vaultInWeather, wait, type Weather } from './storm-weather';
import type { Letter } from './storm-words';
import { allText, filesIn, journal, letterOf, makeWorld } from './storm-world';
import {
  rearrange,
  showsData,
  tick,
  updateData,
  keepHistory,
  writeDirectly,
  writeOutside,
} from './storm-writers';

/**
 * A person, other programs and the application's own writers work on two vaults at once, in any
 * order, while the storage is slow and fails at times, vaults are left and pages end. Returns what is
 * wrong once all is calm again, and what became of the words; `log` gets what happened.
 */
export async function runStorm(seed: number, steps: number, log: string[]): Promise<StormEnd> {
  const world = makeWorld(seed, log);
  const { luck, words, storages, isFair, note, ignore } = world;
  const screen = new StormScreen(world);
  let weather: Weather = { slowness: 20, failures: 0, ended: false };

  const changeWeather = async () => {
    weather.slowness = luck.pick([0, 5, 50, 400]) ?? 0;
    weather.failures = isFair ? 0 : (luck.pick([0, 0, 0.05, 0.3]) ?? 0);
    note(`weather ${JSON.stringify(weather)}`);
  };

  const switchVault = async (letter = luck.pick<Letter>(['a', 'b']) ?? 'a') => {
    if (luck.chance(0.1)) await closeVault();
    note(`open ${letter}`);
    await openVault(vaultInWeather(storages[letter], weather, world));
    // Both vaults have tabs of the same paths.
    for (const path of ['Inbox.md', journal]) if (luck.chance(0.7)) screen.show(path).catch(ignore);
  };
  let letGo = false;
  const askToLeave = async (left: VaultSession) => {
    const unsaved = unsavedDocs(left);
    if (unsaved.length > 0) {
      letGo = luck.chance(0.5);
      if (letGo) giveUpUnsaved(left);
      note(`${unsaved.join()} not saved: ${letGo ? 'let go' : 'stay'}`);
    }
    // Others who are asked take their time, while the person types on.
    await wait(luck.below(200));
    // Data that are written while their vault opens again are shown with the next change.
    return (unsaved.length === 0 || letGo) && !(isFair && world.underWay > 0);
  };
  let session = currentSession();
  const followSession = () => {
    if (session === currentSession()) return;
    const letter = letterOf(session);
    if (letGo) words.releaseMissing(letter, allText(storages[letter]));
    letGo = false;
    session = currentSession();
    screen.leaveVault();
  };

  const beginPage = () => {
    const stops = [
      startDocuments(),
      startJsonFiles(),
      startVersions(),
      onRename(screen.followRenames),
      onLeaving(askToLeave),
      vaultState.subscribe(followSession),
    ];
    return () => {
      for (const stop of stops) stop();
      screen.end();
      endSession();
    };
  };
  let endPage = beginPage();
  const reload = async () => {
    note('the page ends');
    const letter = letterOf(currentSession());
    const isClosed = luck.chance(0.7);
    if (isClosed) window.dispatchEvent(new Event('pagehide'));
    await pass(luck.below(300));
    weather.ended = true;
    // Where the browser broke down, nobody could keep what was typed last.
    if (!isClosed) words.releaseMissing(letter, allText(storages[letter]));
    endPage();
    await pass(2_000);
    // An opening that waited its turn did not know that its page is gone.
    endSession();
    weather = { slowness: 20, failures: 0, ended: false };
    endPage = beginPage();
    switchVault(letter).catch(ignore);
    await pass(500);
  };

  const actions: readonly (readonly [share: number, action: () => Promise<void>])[] = [
    [40, screen.type],
    [12, () => screen.show()],
    [4, screen.closeTab],
    [10, () => tick(world)],
    [10, () => writeOutside(world)],
    [4, () => writeDirectly(world)],
    [5, () => updateData(world)],
    [2, () => keepHistory(world)],
    [10, () => rearrange(world)],
    [4, changeWeather],
    [2, () => switchVault()],
  ];
  const deck = actions.flatMap(([share, action]) => Array.from({ length: share }, () => action));

  switchVault('a').catch(ignore);
  await pass(500);
  for (let step = 0; step < steps; step++) {
    if (!isFair && luck.chance(0.006)) await reload();
    // The screen shows a vault once it has files; after a failure, the person opens one again.
    const { phase } = vaultState.get();
    if (phase === 'ready') luck.pick(deck)?.().catch(ignore);
    else if (phase === 'none') switchVault().catch(ignore);
    await pass(luck.chance(0.2) ? luck.below(2_000) : luck.below(50));
  }

  Object.assign(weather, { slowness: 0, failures: 0 });
  await pass(20_000);
  const open = storages[letterOf(currentSession())];
  const faults = [
    ...words.faults('a', allText(storages.a) + (await leftInBrowser(storages.a))),
    ...words.faults('b', allText(storages.b) + (await leftInBrowser(storages.b))),
    ...unsavedDocs().map((path) => `${path} is not saved`),
  ];
  for (const { path, text } of screen.editors) {
    const file = open.text(path)?.replaceAll('\r\n', '\n');
    if (file === undefined || text === null || !world.isWatched) continue;
    // Front matter that was typed just now shows until the scroll is opened again.
    if (file === text || parseFrontMatter(file).body === text) continue;
    faults.push(`${path} shows something else than it holds`);
    note(`${path} shows ${JSON.stringify(text)}`);
  }
  if (isFair) {
    faults.push(...doubles(storages.a), ...doubles(storages.b));
    if (!showsData(open)) faults.push('the data shown are not those stored');
  }
  faults.push(...lostVersions(open));
  endPage();
  await pass(10_000);
  const lost = faults.filter((fault) => fault.includes('is lost')).length;
  return { faults, tally: tallyWords(scrollsIn(storages), lost) };
}

/** What lies in the folders of both vaults, but for their data and their bins. */
const scrollsIn = (storages: Readonly<Record<Letter, MemoryVault>>): ReadonlyMap<string, string> =>
  new Map(
    Object.entries(storages).flatMap(([letter, storage]) =>
      storage
        .paths()
        .filter((path) => !path.startsWith('.'))
        .map((path) => [`${letter}:${path}`, storage.text(path) ?? ''] as const),
    ),
  );

/** What the last page could not save waits for the next one that opens the vault. */
async function leftInBrowser(storage: MemoryVault): Promise<string> {
  const records = await storedRecords(storage);
  return [...records.values()].map(({ text }) => text).join('\n');
}

/** Versions whose text was not kept. */
const lostVersions = (storage: MemoryVault): string[] => {
  const { log, working } = versionsStore.get();
  const hashes = new Set([
    ...log.flatMap(({ changes }) => [...changes.values()].flat()),
    ...working.values(),
  ]);
  return [...hashes]
    .filter(
      (hash) =>
        hash !== '' &&
        storage.text(`.vesk/versions/blobs/${hash.slice(0, 2)}/${hash}`) === undefined,
    )
    .map((hash) => `the version ${hash} is lost`);
};

/** Words that lie in more than one file. */
function doubles(storage: MemoryVault): string[] {
  const places = new Map<string, string>();
  return filesIn(storage).flatMap((path) =>
    [...new Set(storage.text(path)?.match(/[ab]\d+/g))].flatMap((word) => {
      const other = places.get(word);
      places.set(word, path);
      return other === undefined ? [] : [`${word} is in ${other} and in ${path}`];
    }),
  );
}
