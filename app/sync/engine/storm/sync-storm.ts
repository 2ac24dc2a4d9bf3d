import { byCodeUnit } from '~/base/sorting';
import { makeLuck, pass, type Luck } from '~/vault/storm/storm-weather';

import { MemorySite } from './memory-site';
import { letters, StormDevice, type Letter } from './storm-device';

/**
 * Two devices sync two vaults while answers get lost, pages freeze, are killed or go to the other vault.
 * `people` is 1 for somebody who goes on at the other device only once the text is there, 2 for both at once.
 * Returns what is wrong once all is calm again; `log` gets what happened.
 */
export async function runSyncStorm(
  seed: number,
  steps: number,
  people: 1 | 2,
  log: string[],
): Promise<readonly string[]> {
  const storm = new SyncStorm(makeLuck(seed), people, log);
  const faults = await storm.run(steps);
  await storm.end();
  return faults;
}

class SyncStorm {
  readonly #sites = { a: new MemorySite(), b: new MemorySite() };
  readonly #devices: readonly StormDevice[];
  /** Words that must still be there. */
  readonly #words = new Set<string>();
  #count = 100;
  #person: StormDevice | undefined;

  constructor(
    readonly luck: Luck,
    readonly people: 1 | 2,
    readonly log: string[],
  ) {
    const world = { luck, sites: this.#sites, note: this.#note };
    this.#devices = [
      new StormDevice('X', world, false),
      new StormDevice('Y', world, luck.chance(0.3)),
    ];
  }

  readonly #note = (text: string): void => void this.log.push(`${Date.now() % 1e8} ${text}`);

  async run(steps: number): Promise<readonly string[]> {
    const { luck, people } = this;
    const onDevice = (act: (device: StormDevice) => unknown) => () => {
      const device = luck.pick(this.#devices);
      return device && act(device);
    };
    const actions: readonly (readonly [share: number, act: () => unknown])[] = [
      [80, onDevice(this.#type)],
      [3, onDevice(this.#remove)],
      [2, onDevice(this.#rename)],
      [4, onDevice(this.#openTab)],
      [2, onDevice((device) => this.#closeTab(device, false))],
      [1, onDevice((device) => this.#closeTab(device, true))],
      [1, onDevice((device) => (device.isOffline = true))],
      [3, onDevice((device) => (device.isOffline = false))],
      [1, onDevice((device) => (device.isFull = true))],
      [3, onDevice((device) => (device.isFull = false))],
      [1, onDevice(this.#emptyFolder)],
      // What was edited since is kept beside the site's version then, so that words are there twice.
      [people === 2 ? 1 : 0, onDevice((device) => device.forget())],
    ];
    const deck = actions.flatMap(([share, act]) => Array.from({ length: share }, () => act));
    for (const device of this.#devices) device.openTab('a');
    for (let step = 0; step < steps; step++) {
      await luck.pick(deck)?.();
      await pass(luck.below(luck.chance(0.2) ? 20_000 : 1_500));
    }
    return this.#calmDown();
  }

  async end(): Promise<void> {
    const ends = this.#devices.flatMap((device) =>
      device.tabs.map((tab) => device.closeTab(tab, false)),
    );
    await pass(1_000);
    await Promise.all(ends);
  }

  async #calmDown(): Promise<readonly string[]> {
    this.#note('calm');
    for (const device of this.#devices) {
      Object.assign(device, { isOffline: false, isFull: false, losses: 0, breakdowns: 0 });
      for (const letter of letters) {
        if (!device.tabs.some((tab) => tab.letter === letter)) device.openTab(letter);
      }
    }
    await pass(700_000);
    return letters.flatMap((letter) => this.#faultsOf(letter));
  }

  #faultsOf(letter: Letter): readonly string[] {
    const decoder = new TextDecoder();
    const stored = Array.from(this.#sites[letter].files(), ([path, bytes]) => [
      path,
      decoder.decode(bytes),
    ]);
    const expected = JSON.stringify(stored.sort(([a = ''], [b = '']) => byCodeUnit(a, b)));
    const faults: string[] = [];
    for (const device of this.#devices) {
      const own = JSON.stringify([...this.#files(device, letter)]);
      if (own !== expected)
        faults.push(`${device.name}:${letter} has ${own}, the site ${expected}`);
    }
    const found = expected.match(/[ab]\d+/g) ?? [];
    for (const word of found) if (word[0] !== letter) faults.push(`${word} is in ${letter}`);
    for (const word of this.#words) {
      if (word[0] !== letter) continue;
      const count = found.filter((other) => other === word).length;
      if (count === 0) faults.push(`${word} is lost`);
      if (count > 1 && this.people === 1) faults.push(`${word} is there ${count} times`);
    }
    return faults;
  }

  /** The scrolls in a vault and their texts, in the order of their paths. */
  #files(device: StormDevice, letter: Letter): ReadonlyMap<string, string> {
    const vault = device.vaults[letter];
    const places = vault.paths().filter((place) => !place.startsWith('.trash/'));
    const files = places.map((place) => [place.normalize(), vault.text(place) ?? ''] as const);
    return new Map(files.sort(([a], [b]) => byCodeUnit(a, b)));
  }

  /** The open vault in which somebody works at this device now, if that may be. */
  #place(device: StormDevice): Letter | undefined {
    const letter = this.luck.pick(device.tabs)?.letter;
    if (letter === undefined || Date.now() < device.frozenUntil) return undefined;
    if (this.people === 2 || this.#person === device) return letter;
    const hasArrived = letters.every((each) => {
      const [one, other] = this.#devices.map((any) => JSON.stringify([...this.#files(any, each)]));
      return one === other;
    });
    if (!hasArrived) return undefined;
    this.#person = device;
    return letter;
  }

  readonly #type = (device: StormDevice): void => {
    const { luck } = this;
    if (device.tabs.length === 0) return this.#openTab(device);
    const letter = this.#place(device);
    if (!letter) return;
    const path = luck.pick(['하나.md', '둘.md', '셋.md']) ?? '';
    const text = this.#files(device, letter).get(path) ?? '';
    const lines = text === '' ? [] : text.trimEnd().split('\n');
    const word = `${letter}${++this.#count}`;
    const at = luck.below(lines.length + 1);
    const old = lines[at];
    if (old !== undefined && luck.chance(0.6)) lines[at] = `${old} ${word}`;
    else lines.splice(at, 0, word);
    this.#words.add(word);
    this.#note(`${device.name}:${letter}/${path} ${JSON.stringify(lines)}`);
    device.edit(letter, path, `${lines.join('\n')}\n`);
  };

  readonly #remove = (device: StormDevice): void => {
    const letter = this.#place(device);
    const [path, text] = this.luck.pick([...this.#files(device, letter ?? 'a')]) ?? [];
    if (!letter || path === undefined || text === undefined) return;
    this.#note(`${device.name}:${letter}/${path} is deleted`);
    for (const word of text.match(/[ab]\d+/g) ?? []) this.#words.delete(word);
    device.vaults[letter].outside(`.trash/${++this.#count} ${path}`, text);
    device.vaults[letter].outside(`.trash/${path}`, text);
    device.edit(letter, path, null);
  };

  readonly #rename = (device: StormDevice): void => {
    const letter = this.#place(device);
    const [path, text] = this.luck.pick([...this.#files(device, letter ?? 'a')]) ?? [];
    if (!letter || path === undefined || text === undefined) return;
    const next = `${++this.#count}.md`;
    this.#note(`${device.name}:${letter}/${path} becomes ${next}`);
    device.rename(letter, path, next);
  };

  readonly #openTab = (device: StormDevice): void => {
    const letter = this.luck.chance(0.8) ? 'a' : 'b';
    if (device.tabs.length > 2) return;
    this.#note(`${device.name} opens ${letter}`);
    device.openTab(letter);
  };

  readonly #closeTab = (device: StormDevice, isKilled: boolean): void => {
    const tab = this.luck.pick(device.tabs);
    if (!tab) return;
    this.#note(`${device.name}:${tab.letter} ${isKilled ? 'is killed' : 'is left'}`);
    void device.closeTab(tab, isKilled);
  };

  /** Somebody clears out the folder in a file manager, which shows nothing that begins with a dot. */
  readonly #emptyFolder = async (device: StormDevice): Promise<void> => {
    const letter = this.#place(device);
    if (!letter || device.isOffline || this.people === 2) return;
    await pass(20_000);
    const files = this.#files(device, letter);
    const stored = this.#sites[letter].files();
    const isStored = [...files].every(
      ([path, text]) => new TextDecoder().decode(stored.get(path)) === text,
    );
    if (files.size < 2 || !isStored || stored.size !== files.size) return;
    this.#note(`${device.name}:${letter} is emptied`);
    // Which makes room, too.
    device.isFull = false;
    for (const path of files.keys()) device.edit(letter, path, null);
    await pass(400_000);
  };
}
