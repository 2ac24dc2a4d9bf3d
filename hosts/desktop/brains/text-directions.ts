import { minute } from '~/base/durations';

import { embedTexts, listModels, type ModelServer } from './model-server';

/** How long the server may take to name its models, and to read some texts, in ms. */
const namingTime = 2_000;
const readingTime = 20_000;
/** For how long it is known whether there is a model, and after a failure none is asked, in ms. */
const knownFor = minute;

/** Servers refuse texts that are longer than what they read at once. What one is about stands in front. */
const longestText = 400;
const mostTexts = 120;

/**
 * Has a model of this computer, one with "embed" in its name, give texts directions: those of like meaning
 * point to like sides. A text that is known is not read again.
 */
export class TextDirections {
  readonly #server: ModelServer;
  readonly #known = new Map<string, Float32Array>();
  /** The model that gave the known directions: those of two models don't compare. */
  #model: string | null = null;
  #lookedAt = -Infinity;
  #failedAt = -Infinity;

  constructor(server: ModelServer) {
    this.#server = server;
  }

  /** Null where there is no such model. Fails when it doesn't answer. */
  async of(texts: readonly string[], signal: AbortSignal): Promise<readonly Float32Array[] | null> {
    const model = await this.#findModel(signal);
    if (model === null) return null;
    if (Date.now() - this.#failedAt < knownFor) throw new Error('The model needs a rest.');
    // Others may forget some of them meanwhile.
    const found = new Map(this.#known);
    const missing = [...new Set(texts)].filter((text) => !found.has(text));
    for (let at = 0; at < missing.length; at += mostTexts) {
      const some = missing.slice(at, at + mostTexts);
      const starts = some.map((text) => text.slice(0, longestText));
      const soon = AbortSignal.any([signal, AbortSignal.timeout(readingTime)]);
      const read = await embedTexts(this.#server, model, starts, soon).catch((error: unknown) => {
        if (!signal.aborted) this.#failedAt = Date.now();
        throw error;
      });
      some.forEach((text, place) => found.set(text, unitOf(read[place])));
      if (model === this.#model) {
        for (const text of some) this.#known.set(text, found.get(text) ?? nowhere);
      }
    }
    return texts.map((text) => found.get(text) ?? nowhere);
  }

  /** Forgets all other texts. */
  keepOnly(texts: ReadonlySet<string>): void {
    for (const text of this.#known.keys()) if (!texts.has(text)) this.#known.delete(text);
  }

  async #findModel(signal: AbortSignal): Promise<string | null> {
    if (Date.now() - this.#lookedAt < knownFor) return this.#model;
    const soon = AbortSignal.any([signal, AbortSignal.timeout(namingTime)]);
    const models = await listModels(this.#server, soon).catch(() => []);
    const model = models.find(({ id }) => /embed/i.test(id))?.id ?? null;
    if (signal.aborted) return null;
    if (model !== this.#model) this.#known.clear();
    this.#model = model;
    this.#lookedAt = Date.now();
    return model;
  }
}

const nowhere: Float32Array = new Float32Array();

/** The direction at a length of one. */
function unitOf(direction = nowhere): Float32Array {
  const length = Math.hypot(...direction) || 1;
  return direction.map((part) => part / length);
}

/** How near two directions are to each other: 1 for the same, 0 for those that have nothing in common. */
export function nearness(one: Float32Array, other = nowhere): number {
  let sum = 0;
  for (let at = 0; at < one.length; at++) sum += (one[at] ?? 0) * (other[at] ?? 0);
  return sum;
}
