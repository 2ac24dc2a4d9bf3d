import { appLog } from '~/base/app-log';
import { errorText } from '~/base/error-text';
import type { VaultSession } from '~/vault/session';

import type { ModeManifest } from './manifest';
import type { ModeSource } from './mode-source';

type CleanUp = () => unknown;

/** One run of a plug-in: what must be taken back when it ends. */
export class ModeRun {
  #cleanUps: CleanUp[] | null = [];
  #tellEnd: () => void = () => undefined;
  /** Resolves when the run ends, though clean-ups may still be at work. */
  readonly ended: Promise<void>;

  constructor(
    readonly folder: string,
    readonly manifest: ModeManifest,
    /** The vault that it belongs to: the only one that it may touch. */
    readonly session: VaultSession,
    /** What it runs, as the files were when it started. */
    readonly source: ModeSource,
  ) {
    this.ended = new Promise((resolve) => {
      this.#tellEnd = resolve;
    });
  }

  get isOver(): boolean {
    return this.#cleanUps === null;
  }

  /** Keeps what takes something back at the end; what comes after the end is taken back at once. */
  keep(cleanUp: CleanUp): void {
    if (this.#cleanUps) this.#cleanUps.push(cleanUp);
    else void this.#run(cleanUp);
  }

  /** Begins all clean-ups, the newest first, and completes with the last one. */
  async end(): Promise<void> {
    const cleanUps = this.#cleanUps ?? [];
    this.#cleanUps = null;
    this.#tellEnd();
    await Promise.all(cleanUps.toReversed().map((cleanUp) => this.#run(cleanUp)));
  }

  async #run(cleanUp: CleanUp): Promise<void> {
    try {
      await cleanUp();
    } catch (error) {
      appLog('warn', '모드', `${this.manifest.id} 를 끄다 걸렸다 — ${errorText(error)}`);
    }
  }
}
