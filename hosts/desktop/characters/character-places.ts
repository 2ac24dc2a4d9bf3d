import { readFile } from 'node:fs/promises';

import type { ViewRecord } from '~/base/desktop-door';
import { textsOf } from '~/base/fields';
import { makeQueue } from '~/base/queue';

import type { Page } from '../bridge';
import { keepPrivately } from '../private-file';
import { hasCode } from '../whole-file';

interface CharacterPlacesOptions {
  /** Keeps for the next start who stands on the desktop. */
  readonly file: string;
  readonly open: (view: ViewRecord) => Promise<void>;
  /** Hears of each window that has opened. */
  readonly keepAbove: (view: ViewRecord) => Promise<void>;
  /** Whether a window is there in which the user works. */
  readonly isAtWork: () => boolean;
}

/** A reloaded page is back by then, and so is one whose window opens, in ms. */
const returnTime = 5_000;
const openingTime = 20_000;

const nameOf = ({ kind, servantId = '' }: ViewRecord): string => `${kind} ${servantId}`;

/** The windows that stand beside the user's work, one for each character and one for captions. */
export class CharacterPlaces {
  readonly #options: CharacterPlacesOptions;
  readonly #pages = new Map<string, Page>();
  readonly #openedAt = new Map<string, number>();
  /** Windows that are to go, though some of them are still opening. */
  readonly #calledOff = new Set<string>();
  readonly #inTurn = makeQueue();

  constructor(options: CharacterPlacesOptions) {
    this.#options = options;
  }

  /** Opens the windows of those who stood there when Vesk ended, and closes those of servants who are gone. */
  async follow(servants: readonly { readonly id: string; readonly name: string }[]): Promise<void> {
    const standing = await this.#read();
    for (const { id, name } of servants) {
      if (standing.includes(id)) await this.show({ kind: 'mascot', servantId: id, title: name });
    }
    for (const { view } of this.#pages.values()) {
      const isGone = servants.every(({ id }) => id !== view?.servantId);
      if (view?.kind === 'mascot' && isGone) this.hide(view);
    }
  }

  async setStanding(view: ViewRecord, isStanding: boolean): Promise<void> {
    await this.#remember(view.servantId ?? '', isStanding);
    if (isStanding) await this.show(view);
    else this.hide(view);
  }

  /** Does nothing for a window that is there, or will be in a moment. */
  async show(view: ViewRecord): Promise<void> {
    const name = nameOf(view);
    this.#calledOff.delete(name);
    const isOpening = Date.now() - (this.#openedAt.get(name) ?? 0) < openingTime;
    if (this.#pages.has(name) || isOpening) return;
    this.#openedAt.set(name, Date.now());
    await this.#options.open(view).catch((error: unknown) => {
      this.#openedAt.delete(name);
      throw error;
    });
  }

  hide(view: ViewRecord): void {
    const name = nameOf(view);
    this.#calledOff.add(name);
    this.#pages.get(name)?.tell('leave', null);
  }

  /** Takes in a page that is ready. */
  welcome(page: Page): void {
    const { view } = page;
    if (view?.kind !== 'mascot' && view?.kind !== 'caption') return;
    const name = nameOf(view);
    this.#pages.set(name, page);
    // A page that was only reloaded stands where it did.
    if (this.#openedAt.delete(name)) void this.#options.keepAbove(view);
    if (this.#calledOff.has(name)) page.tell('leave', null);
    page.onGone(() => {
      if (this.#pages.get(name) !== page) return;
      this.#pages.delete(name);
      if (view.kind === 'mascot') setTimeout(() => this.#miss(view), returnTime).unref();
    });
  }

  #miss(view: ViewRecord): void {
    const name = nameOf(view);
    // All windows go when Vesk ends.
    if (this.#pages.has(name) || this.#openedAt.has(name) || !this.#options.isAtWork()) return;
    // Closed like any window, a character stays away. One of another vault comes back with it.
    if (!this.#calledOff.has(name)) {
      this.#remember(view.servantId ?? '', false).catch(() => undefined);
    }
    // Only characters have captions.
    const isAlone = [...this.#pages.values()].every((page) => page.view?.kind !== 'mascot');
    if (isAlone) this.hide({ kind: 'caption' });
  }

  async #read(): Promise<readonly string[]> {
    try {
      return textsOf(JSON.parse(await readFile(this.#options.file, 'utf8')));
    } catch (error) {
      if (hasCode(error, 'ENOENT') || error instanceof SyntaxError) return [];
      throw error;
    }
  }

  #remember(servantId: string, isStanding: boolean): Promise<void> {
    return this.#inTurn('file', async () => {
      const standing = await this.#read();
      if (standing.includes(servantId) === isStanding) return;
      const others = standing.filter((id) => id !== servantId);
      const now = isStanding ? [...others, servantId] : others;
      await keepPrivately(this.#options.file, JSON.stringify(now));
    });
  }
}
