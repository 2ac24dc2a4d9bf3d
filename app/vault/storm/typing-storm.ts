import { vi } from 'vitest';

import { repeatChances } from './same-chances';
import { StormBrowser, type StormPage } from './storm-browser';
import { tallyWords, type StormEnd } from './storm-tally';
import { makeLuck, pass, type Luck } from './storm-weather';
import { TypingAccount } from './typing-account';
import type { TypingEditor, TypingPage } from './typing-page';
import { TypingPlaces, type Letter } from './typing-places';

/** What was typed before that survives whatever happens, in ms. */
const promised = 3_000;
const mostWindows = 2;

interface Window {
  readonly page: StormPage;
  readonly app: TypingPage;
  /** Somebody types here without a pause, until then. */
  steadyUntil: number;
  /** The line that was written last. */
  last: { readonly editor: TypingEditor; readonly line: string } | null;
}

/**
 * People type in two windows, without a pause at times, while other programs change the same files, disks are
 * full, hosts and browsers break down and windows close. Returns what is wrong once all is calm again, and what
 * became of the words; `log` gets what happened.
 */
export async function runTypingStorm(
  seed: number,
  steps: number,
  log: string[],
): Promise<StormEnd> {
  const letGo = repeatChances(seed);
  const browser = new StormBrowser();
  const uninstall = browser.install();
  try {
    return await new TypingStorm(seed, browser, log).run(steps);
  } finally {
    browser.kill();
    uninstall();
    letGo();
  }
}

class TypingStorm {
  readonly #luck: Luck;
  readonly #account = new TypingAccount();
  readonly #places: TypingPlaces;
  #windows: readonly Window[] = [];
  /** Windows that were closed since the browser last wrote its pages' storage to the disk. */
  #closed: readonly { readonly id: string; readonly at: number }[] = [];
  #count = 100;

  constructor(
    seed: number,
    readonly browser: StormBrowser,
    readonly log: string[],
  ) {
    this.#luck = makeLuck(seed);
    const world = { luck: this.#luck, browser, account: this.#account, note: this.#note };
    this.#places = new TypingPlaces(world, seed);
  }

  readonly #note = (text: string): void => void this.log.push(`${Date.now() % 1e7} ${text}`);

  async run(steps: number): Promise<StormEnd> {
    const { browser } = this;
    const [luck, places] = [this.#luck, this.#places];
    const inWindow = (act: (window: Window) => unknown) => () => {
      const window = luck.pick(this.#windows);
      return window && act(window);
    };
    const actions: readonly (readonly [share: number, act: () => unknown])[] = [
      [50, inWindow(this.#type)],
      [3, inWindow((window) => (window.steadyUntil = Date.now() + 1_000 + luck.below(9_000)))],
      [8, this.#workOutside],
      [6, inWindow(this.#appendOutside)],
      [3, inWindow(this.#closeAtOnce)],
      [2, this.#openWindow],
      [1, this.#killBrowser],
      [2, inWindow((window) => this.#end(window, true))],
      [1, inWindow((window) => this.#end(window, false))],
      [1, inWindow(this.#leaveForAMoment)],
      [1, inWindow(this.#leaveForLong)],
      [1, inWindow(({ page }) => this.#fire(page, 'focus'))],
      [1, inWindow(this.#rename)],
      [1, inWindow(this.#switchVault)],
      [1, () => places.breakHost()],
      [3, () => places.startHost()],
      [1, () => (places.isFull = true)],
      [3, () => (places.isFull = false)],
      [1, () => (places.slowness = luck.pick([0, 20, 400, 3_000]) ?? 0)],
      [3, () => browser.writeStorage() ?? (this.#closed = [])],
    ];
    const deck = actions.flatMap(([share, act]) => Array.from({ length: share }, () => act));

    await this.#openWindow();
    for (let step = 0; step < steps; step++) {
      await luck.pick(deck)?.();
      for (const window of this.#windows) if (Date.now() < window.steadyUntil) this.#type(window);
      const isSteady = this.#windows.some(({ steadyUntil }) => Date.now() < steadyUntil);
      await pass(isSteady ? 50 + luck.below(300) : luck.below(luck.chance(0.2) ? 4_000 : 600));
    }
    return this.#calmDown();
  }

  async #calmDown(): Promise<StormEnd> {
    const places = this.#places;
    this.#note('calm');
    Object.assign(places, { isFull: false, slowness: 0 });
    places.startHost();
    for (const window of this.#windows) window.steadyUntil = 0;
    const wakes = this.#windows.map(({ page }) => page.asleepUntil - performance.now());
    await pass(Math.max(0, ...wakes));
    // A vault that couldn't be opened is opened anew.
    for (const window of this.#windows) if (window.app.letter === null) this.#end(window, true);
    let restless: readonly string[] = [];
    for (let round = 0; round < 30; round++) {
      // Each time: a window may have been on its way to the other vault.
      for (const letter of ['a', 'b'] as const) {
        if (!this.#windows.some(({ app }) => app.letter === letter)) await this.#openPage(letter);
      }
      await pass(round < 5 ? 5_000 : 2_000);
      for (const { page } of this.#windows) this.#fire(page, 'focus');
      await pass(500);
      restless = this.#windows.flatMap((window) => this.#restless(window));
      if (round > 4 && restless.length === 0) break;
    }
    places.letUnheardDiffer();
    const files = places.files();
    const faults = this.#account.faults(files);
    const lost = faults.filter((fault) => fault.includes('is lost')).length;
    return { faults: [...faults, ...restless], tally: tallyWords(files, lost) };
  }

  /** What a window has not saved, or shows otherwise than its file has it. */
  #restless({ page, app }: Window): readonly string[] {
    return this.browser.run(page, () => [
      ...app.unsaved.map((path) => `${path} is not saved in ${page.id}`),
      ...app.editors
        .filter(({ path, text }) => text !== (this.#textAt(app, path) ?? ''))
        .map(({ path, text }) => `${page.id} shows ${JSON.stringify(text)} for ${path}`),
    ]);
  }

  #textAt({ letter }: TypingPage, path: string): string | undefined {
    return letter === null ? undefined : this.#places.text(letter, path);
  }

  readonly #openWindow = async (): Promise<void> => {
    if (this.#windows.length < mostWindows) await this.#openPage(this.#anyLetter());
  };

  #anyLetter(): Letter {
    return this.#luck.chance(0.85) ? 'a' : 'b';
  }

  async #openPage(letter: Letter): Promise<void> {
    const page = this.browser.openPage();
    this.#note(`${page.id} opens ${letter}`);
    vi.resetModules();
    const app = await this.browser.run(page, async () => {
      const { TypingPage } = await import('./typing-page');
      return new TypingPage();
    });
    const window = { page, app, steadyUntil: 0, last: null };
    this.#account.open.add(page.id);
    this.#windows = [...this.#windows, window];
    this.#do(window, () => app.open(this.#places.vaultFor(page, letter)));
    await pass(300);
  }

  /** Lets the application do what a person asked it for. Only what is stored counts here. */
  #do({ page }: Window, work: () => Promise<void>): void {
    this.browser.run(page, work).catch((error: unknown) => this.#note(`  ${String(error)}`));
  }

  #fire(page: StormPage, event: string): void {
    if (event !== 'focus') this.#note(`${event} in ${page.id}`);
    this.browser.run(page, () => page.window.dispatchEvent(new Event(event)));
  }

  /** The browser keeps the page, and shows it again. */
  readonly #leaveForAMoment = async ({ page }: Window): Promise<void> => {
    this.#fire(page, 'pagehide');
    await pass(this.#luck.below(4_000));
    this.#fire(page, 'pageshow');
  };

  /** Nobody looks at the page any more, and some time later the browser lets it sleep. */
  readonly #leaveForLong = async ({ page }: Window): Promise<void> => {
    this.#fire(page, 'vesk:mobile-pause');
    await pass(this.#luck.below(4_000));
    this.browser.writeStorage();
    const ms = this.#luck.below(60_000);
    this.#note(`${page.id} sleeps for ${ms}`);
    page.asleepUntil = performance.now() + ms;
  };

  readonly #type = (window: Window): void => {
    const { app, page } = window;
    if (performance.now() < page.asleepUntil) return;
    const luck = this.#luck;
    const editor = luck.pick(app.editors);
    if (!editor || luck.chance(0.05)) {
      const path = luck.pick(app.scrolls);
      if (path !== undefined) this.#do(window, () => app.show(path));
      return;
    }
    const place = `${app.letter}:${editor.path}`;
    if (this.#textAt(app, editor.path) === undefined) {
      this.#account.writeWithoutFile(place, editor.text, this.#places.files());
    }
    const own = this.#ownLine(window, editor);
    const text = this.#edited(editor.text, place, { window: page.id, at: own });
    const line = text.split('\n').find((other) => !editor.text.split('\n').includes(other));
    if (line !== undefined) window.last = { editor, line };
    this.browser.run(page, () => app.write(editor, text));
  };

  /** People mostly write on where they wrote. */
  #ownLine({ page }: Window, { text }: TypingEditor): number | undefined {
    const own = text.split('\n').findLastIndex((line) => this.#account.isBy(line, page.id));
    return own >= 0 && this.#luck.chance(0.7) ? own : undefined;
  }

  /** The text with a word more, in a line or in one of its own, or without a line. */
  #edited(text: string, place: string, { window, at }: { window?: string; at?: number }): string {
    const [luck, account] = [this.#luck, this.#account];
    const lines = text === '' ? [] : text.split('\n');
    const index = at ?? luck.below(lines.length + 1);
    const old = lines[index];
    // Without a line end, what a program adds behind a word is like what somebody types there.
    const isEnd = old === '' && index === lines.length - 1;
    if (old !== undefined && !isEnd && luck.chance(window ? 0.06 : 0.25)) {
      lines.splice(index, 1);
      account.touch(old, window, true);
    } else {
      const goesOn = old !== undefined && (at !== undefined || luck.chance(0.3));
      if (goesOn) account.touch(old);
      const growsOn = window !== undefined && goesOn && /[ab]\d+x* *$/.test(old);
      const blank = window !== undefined && luck.chance(0.5) ? ' ' : '';
      const line =
        growsOn && luck.chance(0.2)
          ? account.grow(old)
          : `${goesOn ? old.trimEnd() : ''} ${this.#newWord(place)}${blank}`.trimStart();
      const added = !goesOn && luck.chance(0.2) ? ['', line] : [line];
      lines.splice(index, goesOn ? 1 : 0, ...added);
      account.write(line, place, window);
    }
    this.#note(`${window ?? 'program'} in ${place}: ${JSON.stringify(lines.join('\n'))}`);
    return lines.join('\n');
  }

  #newWord(place: string): string {
    return `${place[0]}${++this.#count}`;
  }

  /** A program adds to the line that somebody types just now; behind the last word where it only appends to the file. */
  readonly #appendOutside = ({ app, last }: Window): void => {
    const [places, account, luck] = [this.#places, this.#account, this.#luck];
    const text = last && app.letter && places.text(app.letter, last.editor.path);
    if (!text || !last || !app.letter) return;
    const place = `${app.letter}:${last.editor.path}`;
    const lines = text.split('\n');
    const [first = ''] = last.line.split(/[x ]/);
    const typed = lines.findIndex((line) => first !== '' && line.split(/[x ]/)[0] === first);
    const at = typed < 0 ? lines.length - 1 : typed;
    const old = lines[at] ?? '';
    account.touch(old);
    const isEcho = at === lines.length - 1 && luck.chance(0.7);
    lines[at] = `${old}${isEcho ? '' : ' '}${this.#newWord(place)}`;
    account.write(lines[at], place);
    this.#note(`program appends in ${place}: ${JSON.stringify(lines[at])}`);
    places.change(app.letter, last.editor.path, lines.join('\n') + (isEcho ? '\n' : ''));
  };

  /** Somebody closes the tab, or the whole window, less than a second after the last key. */
  readonly #closeAtOnce = async (window: Window): Promise<void> => {
    const luck = this.#luck;
    this.#type(window);
    await pass(luck.below(1_000));
    const { app, last } = window;
    if (luck.chance(0.5)) this.#end(window, true);
    else if (last) this.#do(window, () => app.close(last.editor));
    this.#note(`${window.page.id} closes ${last?.editor.path}`);
    if (luck.chance(0.5)) this.#appendOutside(window);
  };

  readonly #workOutside = (): void => {
    const [luck, places, account] = [this.#luck, this.#places, this.#account];
    const found = luck.pick([...places.files()].filter(([place]) => !place.includes('충돌')));
    if (!found) return;
    const [place, text] = found;
    const [letter, path] = [place[0] === 'b' ? 'b' : 'a', place.slice(2)] as const;
    if (luck.chance(0.2)) return places.change(letter, path, text.replace(/ +$/gm, ''));
    if (luck.chance(0.9)) return places.change(letter, path, this.#edited(text, place, {}));
    const next = luck.chance(0.5) ? `${path[0]}${++this.#count}.md` : null;
    this.#note(`program ${next === null ? 'deletes' : 'renames'} ${place} ${next}`);
    if (next === null) {
      account.letGo(place, text);
      for (const line of text.split('\n')) account.touch(line, undefined, true);
    } else {
      account.letGo(place, text, ...account.open);
      places.change(letter, next, text);
    }
    places.change(letter, path, null);
  };

  readonly #rename = async (window: Window): Promise<void> => {
    const path = this.#luck.pick(window.app.scrolls);
    if (path === undefined) return;
    const name = `${path[0]}${++this.#count}`;
    this.#note(`${window.page.id} renames ${path} to ${name}`);
    this.#do(window, () => window.app.rename(path, name));
    if (this.#luck.chance(0.5)) return;
    await pass(this.#luck.below(60));
    this.#end(window, true);
  };

  readonly #switchVault = (window: Window): void => {
    const letter = this.#anyLetter();
    this.#note(`${window.page.id} goes to ${letter}`);
    this.#do(window, () => window.app.open(this.#places.vaultFor(window.page, letter)));
  };

  readonly #end = (window: Window, isOrderly: boolean): void => {
    const { page } = window;
    this.#note(`${page.id} ${isOrderly ? 'is closed' : 'breaks down'}`);
    if (isOrderly) this.#fire(page, 'pagehide');
    else this.#account.release(page.id, Date.now() - promised);
    this.#closed = [...this.#closed, { id: page.id, at: Date.now() }];
    this.#windows = this.#windows.filter((other) => other !== window);
    this.#account.open.delete(page.id);
    // What the page began goes on for a moment.
    if (isOrderly) setImmediate(() => this.browser.endPage(page));
    else this.browser.endPage(page);
  };

  readonly #killBrowser = (): void => {
    this.#note('the browser is killed');
    for (const window of this.#windows) this.#end(window, false);
    for (const { id, at } of this.#closed) this.#account.release(id, at - promised);
    this.#closed = [];
    this.browser.kill();
  };
}
