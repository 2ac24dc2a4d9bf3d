import { vi } from 'vitest';

import { day, hour } from '~/base/durations';
import { makeMemoryVault } from '~/vault/back-ends/test-memory-vault';
import { repeatChances } from '~/vault/storm/same-chances';
import { StormBrowser, type StormPage } from '~/vault/storm/storm-browser';
import { makeLuck, type Luck } from '~/vault/storm/storm-weather';

import { StormLines, type Device, type Letter } from './storm-lines';
import { contentOf, letters, StormPeople, type Window } from './storm-people';
import { StormSite } from './storm-site';

const turn = (): Promise<void> => new Promise((resolve) => setImmediate(resolve));

/**
 * The whole application in several pages of two devices that share two vaults over a real site. Answers get lost,
 * pages freeze, close, break down or go to the other vault, sessions end, clocks are set, the site breaks down or
 * starts anew. `people` is 1 for somebody who goes on elsewhere only once all has arrived, 2 for two at once.
 * Returns what is wrong once all is calm again; `log` gets what happened.
 */
export async function runSiteStorm(
  seed: number,
  steps: number,
  people: 1 | 2,
  log: string[],
): Promise<readonly string[]> {
  const letGo = repeatChances(seed);
  const site = new StormSite();
  await site.start();
  const browser = new StormBrowser();
  const uninstall = browser.install();
  const storm = new SiteStorm(site, seed, people, browser, log);
  try {
    return await storm.run(steps);
  } finally {
    await storm.end();
    uninstall();
    await site.clear();
    letGo();
  }
}

class SiteStorm {
  readonly #luck: Luck;
  readonly #email: string;
  #devices: readonly Device[] = [];
  #windows: readonly Window[] = [];
  readonly #lines: StormLines;
  readonly #people: StormPeople;

  constructor(
    readonly site: StormSite,
    readonly seed: number,
    readonly people: 1 | 2,
    readonly browser: StormBrowser,
    readonly log: string[],
  ) {
    this.#luck = makeLuck(seed);
    this.#email = `${seed}-${people}-${Date.now()}@vesk.example`;
    const world = { site, browser, luck: this.#luck, note: this.#note };
    this.#lines = new StormLines(world);
    this.#people = new StormPeople(world, people === 1);
  }

  readonly #note = (text: string): void =>
    void this.log.push(`${Math.round(performance.now())} ${text}`);

  async run(steps: number): Promise<readonly string[]> {
    const { site, people } = this;
    const luck = this.#luck;
    const email = this.#email;
    for (const name of ['X', 'Y']) {
      const vault = (letter: Letter) => {
        const id = `storm-${letter}-${email.replace(/\W/g, '')}`;
        return makeMemoryVault({
          name: id,
          key: `${email}:${name}:${letter}`,
          files: { '.vesk/vault.json': JSON.stringify({ id, name: '집' }) },
        });
      };
      const session = await site.signIn(email);
      this.#devices = [
        ...this.#devices,
        {
          name,
          vaults: { a: vault('a'), b: vault('b') },
          isCaseless: name === 'Y' && luck.chance(0.4),
          hasShell: luck.chance(0.4),
          ahead: name === 'Y' && luck.chance(0.4) ? (luck.below(3) - 1) * hour : 0,
          ...session,
          isOffline: false,
          frozenUntil: 0,
        },
      ];
    }
    this.#people.devices = this.#devices;
    const onDevice = (act: (device: Device) => unknown) => () => {
      const device = luck.pick(this.#devices);
      return device && act(device);
    };
    const inWindow = (act: (window: Window) => unknown) => () => {
      const window = luck.pick(this.#windows);
      return window && act(window);
    };
    const actions: readonly (readonly [share: number, act: () => unknown])[] = [
      [60, inWindow(this.#people.type)],
      [12, onDevice(this.#people.workOutside)],
      [3, onDevice(this.#people.replace)],
      [3, onDevice(this.#people.keepData)],
      [3, inWindow(this.#people.beginDay)],
      [3, inWindow(this.#people.trash)],
      [2, this.#people.bringBack],
      [3, inWindow(this.#people.rename)],
      [people === 2 ? 2 : 0, inWindow(this.#people.renameAtOnce)],
      [people, inWindow(this.#people.renameFolder)],
      [4, onDevice(this.#openWindow)],
      [2, inWindow((window) => this.#closeWindow(window, true))],
      [2, inWindow((window) => this.#closeWindow(window, false))],
      [2, inWindow(this.#switchVault)],
      [2, onDevice((device) => this.#lines.cutOff(device))],
      [4, onDevice((device) => (device.isOffline = false))],
      [1, onDevice(this.#expireSession)],
      [1, this.#restartSite],
      // The site no longer knows then what it accepted without an answer: it may come twice.
      [people === 2 ? 1 : 0, this.#letDaysPass],
      [
        // Texts that differ then have no past in common, so that both are kept.
        people === 2 ? 1 : 0,
        this.#startAnew,
      ],
      [1, () => vi.setSystemTime(Date.now() + (luck.below(10) - 5) * 3_600_000)],
      [5, inWindow(({ page }) => this.#fire(page, 'focus'))],
    ];
    const deck = actions.flatMap(([share, act]) => Array.from({ length: share }, () => act));
    for (const device of this.#devices) await this.#openPage(device, 'a');
    for (let step = 0; step < steps; step++) {
      await luck.pick(deck)?.();
      await this.#pass(luck.below(luck.chance(0.2) ? 20_000 : 1_500));
    }
    return this.#calmDown();
  }

  async end(): Promise<void> {
    for (const { page } of this.#windows) this.browser.endPage(page);
    for (const { page } of this.#windows) this.#lines.endPage(page);
    this.browser.kill();
    await this.#pass(100);
  }

  /** Lets time pass, but stand still while the site is at work. */
  async #pass(ms: number): Promise<void> {
    let over = false;
    const step = () => {
      if (!over) setTimeout(step, 100);
    };
    setTimeout(() => (over = true), ms);
    step();
    await turn();
    while (!over) {
      while (this.#lines.isBusy) await turn();
      vi.advanceTimersToNextTimer();
      await turn();
      await turn();
    }
  }

  async #calmDown(): Promise<readonly string[]> {
    this.#note('calm');
    this.#lines.mend();
    await this.site.start();
    for (const device of this.#devices) {
      device.isOffline = false;
      await this.#renewSession(device);
    }
    let faults: readonly string[] = [];
    for (let round = 0; round < 25; round++) {
      // Each time: a window may have been on its way to the other vault.
      await this.#openMissing();
      await this.#pass(30_000);
      for (const { page } of this.#windows) this.#fire(page, 'focus');
      await this.#pass(1_000);
      faults = letters.flatMap((letter) => this.#faultsOf(letter));
      if (round > 3 && faults.length === 0) break;
    }
    for (const { page, app, device } of this.#windows) {
      const state = this.browser.run(page, () => app.sync);
      if (faults.length > 0)
        this.#note(`${page.id} ${device.name}:${app.letter} ${JSON.stringify(state)}`);
    }
    return faults;
  }

  /** Opens the vaults that no window of their device shows. */
  async #openMissing(): Promise<void> {
    for (const device of this.#devices) {
      for (const letter of letters) {
        const isOpen = this.#windows.some(
          (each) => each.device === device && each.app.letter === letter,
        );
        if (!isOpen) await this.#openPage(device, letter);
      }
    }
  }

  #faultsOf(letter: Letter): readonly string[] {
    const [one = '', other = ''] = this.#devices.map((device) => contentOf(device, letter));
    const faults: string[] = [];
    if (one !== other) faults.push(`${letter} differs:\n${one}\n${other}`);
    return [...faults, ...this.#people.faultsIn(letter, one), ...this.#people.lostEditors(letter)];
  }

  readonly #openWindow = async (device: Device): Promise<void> => {
    const own = this.#windows.filter((each) => each.device === device);
    if (own.length < 2) await this.#openPage(device, this.#luck.chance(0.8) ? 'a' : 'b');
  };

  async #openPage(device: Device, letter: Letter): Promise<void> {
    const page = this.browser.openPage();
    this.#lines.addPage(device, page);
    this.#note(`${page.id} opens ${device.name}:${letter}`);
    vi.resetModules();
    const app = await this.browser.run(page, async () => {
      const { SyncedPage } = await import('./synced-page');
      const note = (text: string) => this.#note(`  ${page.id}${text}`);
      return new SyncedPage({ id: device.userId, email: null }, note);
    });
    const window = { device, page, app };
    this.#windows = [...this.#windows, window];
    this.#people.windows = this.#windows;
    this.#people.do(window, () => app.open(this.#lines.vaultFor(device, page, letter)));
    await this.#pass(300);
  }

  readonly #switchVault = (window: Window): void => {
    const { app, device, page } = window;
    const letter = app.letter === 'a' ? 'b' : 'a';
    this.#note(`${page.id} ${device.name} goes to ${letter}`);
    this.#people.do(window, () => app.open(this.#lines.vaultFor(device, page, letter)));
  };

  #closeWindow(window: Window, isOrderly: boolean): void {
    const { page, app } = window;
    // What comes into its file only later hasn't arrived for somebody who goes on there.
    if (this.people === 1 && this.browser.run(page, () => app.unsaved.length > 0)) return;
    this.#note(`${page.id} ${isOrderly ? 'is closed' : 'breaks down'}`);
    if (isOrderly) this.#fire(page, 'pagehide');
    else this.#people.loseWindow(page);
    this.#windows = this.#windows.filter((other) => other !== window);
    this.#people.windows = this.#windows;
    const end = () => {
      this.browser.endPage(page);
      this.#lines.endPage(page);
    };
    if (isOrderly) setImmediate(end);
    else end();
  }

  readonly #expireSession = (device: Device): void => {
    this.#note(`${device.name}'s session ends`);
    device.visitor.cookie = '';
    setTimeout(() => void this.#renewSession(device), this.#luck.below(60_000));
  };

  async #renewSession(device: Device): Promise<void> {
    if (device.visitor.cookie !== '' || !this.site.isUp) return;
    await this.#lines.renewSession(device, this.#email);
  }

  readonly #restartSite = async (): Promise<void> => {
    this.#note('the site breaks down');
    await this.site.stop();
    await this.#pass(this.#luck.below(20_000));
    await this.site.start();
    this.#note('the site is back');
  };

  /** Somebody comes back after days, and the site has let go of what it keeps for merges. */
  readonly #letDaysPass = async (): Promise<void> => {
    const days = 1 + this.#luck.below(10);
    this.#note(`${days} days pass`);
    vi.setSystemTime(Date.now() + days * day);
    await this.site.stop();
    await this.site.start();
    // No session lasts for ever.
    await this.#signInAgain();
  };

  /** The site has lost its data, or had to be cleared: everybody signs up anew and brings what they have. */
  readonly #startAnew = async (): Promise<void> => {
    this.#note('the site starts anew');
    await this.site.clear();
    await this.site.start();
    await this.#signInAgain();
  };

  async #signInAgain(): Promise<void> {
    for (const device of this.#devices) {
      await this.#lines.renewSession(device, this.#email);
      for (const { page, app } of this.#windows.filter((each) => each.device === device)) {
        this.browser.run(page, () => app.signIn({ id: device.userId, email: null }));
      }
    }
  }

  #fire(page: StormPage, event: string): void {
    this.browser.run(page, () => page.window.dispatchEvent(new Event(event)));
  }
}
