import type { FileWork } from './reconcile';

/** So many failures in a row are no coincidence any more. */
export const mostMisses = 5;
/** After this many ms a file that was set aside gets another try. */
const asideTime = 120_000;

interface SetAside {
  readonly text: string;
  readonly versions: string;
  /** By `performance.now()`, as the clock may be set meanwhile. */
  readonly until: number;
}

const versionsOf = ({ local, head }: FileWork): string => `${local} ${head?.revision}`;

/** Which files didn't get through, from pass to pass: one bad file must not keep the others waiting. */
export class Setbacks {
  readonly #misses = new Map<string, number>();
  readonly #aside = new Map<string, SetAside>();

  /** Counts a failure that may be over at the next try, and returns how many there were in a row. */
  miss(path: string): number {
    const count = (this.#misses.get(path) ?? 0) + 1;
    this.#misses.set(path, count);
    return count;
  }

  /** Leaves the file alone for a while, or until it changes on either side. */
  setAside(file: FileWork, text: string): void {
    const until = performance.now() + asideTime;
    this.#aside.set(file.path, { text, versions: versionsOf(file), until });
  }

  /** Why the file is left alone now, if it is. */
  reasonFor(file: FileWork): string | undefined {
    const found = this.#aside.get(file.path);
    const holds = found && found.until > performance.now() && found.versions === versionsOf(file);
    return holds ? found.text : undefined;
  }

  clear(path: string): void {
    this.#misses.delete(path);
    this.#aside.delete(path);
  }
}
