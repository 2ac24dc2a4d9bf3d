import { describe, expect, it } from 'vitest';

import { diagramEngine } from '../engine/diagram-engine';
import { DravikError } from '../engine/dravik-error';
import { typeTable } from '../engine/type-table';
import { seededRandom } from '../layout/seeded-random';
import { scrollDiagrams } from './scroll-diagrams';

// `SHAKE_RUNS=2000 npx vitest run shaken -t gantt` goes on longer; `SHAKE_SEED=17` repeats one source and prints it.
const onlySeed = process.env.SHAKE_SEED;
const firstSeed = Number(onlySeed ?? 1);
const runs = onlySeed ? 1 : Number(process.env.SHAKE_RUNS ?? 3);

const longestSource = 50_000;
const longestTime = 2_000;
const signs = ' \t\n"\'`#%&()*+,-./0159:;<=>?@AZaz[\\]^_{|}~가é→🙂\u200b';

const readyTypes = typeTable.filter(({ load }) => load).map(({ type }) => type);

/** A source as it may look while somebody edits it, or as nobody should ever write it. */
function shake(source: string, seed: number): string {
  const random = seededRandom(seed);
  const below = (limit: number) => Math.floor(random() * limit);
  const changes: readonly ((part: readonly string[]) => readonly string[])[] = [
    () => [],
    (part) => [...part, ...part, ...part],
    (part) => part.toReversed(),
  ];
  const fill = (text: string) => {
    const at = below(text.length);
    const sign = Array.from(signs)[below(Array.from(signs).length)] ?? ' ';
    const room = Math.floor((longestSource - text.length) / sign.length);
    return text.slice(0, at) + sign.repeat(Math.max(0, room)) + text.slice(at);
  };
  let shaken = source;
  for (let count = 1 + below(3); count > 0; count--) {
    const border = below(3) > 0 ? '\n' : '';
    const pieces = shaken.split(border);
    const from = below(pieces.length);
    const length = 1 + below(below(pieces.length));
    const part = pieces.slice(from, from + length);
    pieces.splice(from, length, ...(changes[below(changes.length)]?.(part) ?? []));
    shaken = pieces.join(border);
  }
  return below(3) === 0 ? fill(shaken) : shaken;
}

/** What went otherwise than a drawing or a failure that tells the user where it is. */
function faultOf(source: string): string | undefined {
  try {
    const model = diagramEngine.parse(source);
    for (const maxWidth of [undefined, 318]) diagramEngine.render(model, { maxWidth, now: 0 });
  } catch (error) {
    if (!(error instanceof DravikError)) return `fails with ${String(error)}`;
    const { code, line, column, message } = error;
    // Where YAML doesn't read, the message names what it belongs to.
    const needsPlace = code === 'syntax' && !message.includes('is not valid YAML. ');
    const hasPlace = line > 0 && line <= source.split('\n').length && column > 0;
    if (needsPlace && !hasPlace) return `fails at ${line}:${column}: ${message}`;
  }
  return undefined;
}

/** Another program on the machine may have taken the time: the quickest of three counts. */
function isSlow(source: string): boolean {
  for (let attempt = 0; attempt < 3; attempt++) {
    const start = performance.now();
    faultOf(source);
    if (performance.now() - start < longestTime) return false;
  }
  return true;
}

const withShortRuns = (source: string) =>
  source.replace(/(.)\1{99,}/gsu, (run) => `${run.slice(0, 9)}… (${run.length})`);

describe.each(readyTypes)('%s', (type) => {
  it('draws a shaken source, or says in time what is wrong with it', async () => {
    await diagramEngine.load(type);
    const sources = scrollDiagrams(type);
    const faults: string[] = [];
    for (let seed = firstSeed; seed < firstSeed + runs; seed++) {
      const source = shake(sources[seed % sources.length] ?? '', seed);
      if (onlySeed) console.warn(withShortRuns(source));
      const start = performance.now();
      const fault = faultOf(source);
      if (fault) faults.push(`SHAKE_SEED=${seed} ${fault}`);
      if (performance.now() - start > longestTime && isSlow(source)) {
        faults.push(`SHAKE_SEED=${seed} takes too long`);
      }
    }
    expect(faults).toEqual([]);
  }, 3_600_000);
});
