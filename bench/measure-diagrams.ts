import { readdir } from 'node:fs/promises';
import { join } from 'node:path';

import type { Browser } from '@playwright/test';

import type * as engineModule from '~/diagram/engine/diagram-engine';
import { typeTable } from '~/diagram/engine/type-table';
import { scrollDiagrams } from '~/diagram/samples/scroll-diagrams';

import { seededFlowchart } from './seeded-flowchart';

const graphs = [
  { nodes: 20, edges: 30, runs: 21 },
  { nodes: 200, edges: 300, runs: 11 },
  { nodes: 1_000, edges: 1_500, runs: 3 },
  { nodes: 1_000, edges: 5_000, runs: 1 },
];

/**
 * How long the built engine takes for one drawing, and to fit one into a scroll's column: for flowcharts of several sizes
 * and for the largest sample of each type, there also how many times longer one takes that is twice as long.
 */
export async function measureDiagrams(
  browser: Browser,
  address: string,
  folder: string,
): Promise<Map<string, string>> {
  const files = await readdir(join(folder, 'assets'));
  const engine = files.find((file) => /^diagram-engine-.*\.js$/.test(file));
  const page = await browser.newPage({ viewport: { width: 648, height: 900 } });
  await page.goto(`${address}/ko`);
  const time = (runs: number, ...sources: readonly string[]) =>
    page.evaluate(measure, [`/assets/${engine}`, runs, sources] as const);

  const figures = new Map<string, string>();
  for (const { nodes, edges, runs } of graphs) {
    const { build, mount } = await time(runs, seededFlowchart(nodes, edges));
    const name = `${nodes.toLocaleString('en')} nodes, ${edges.toLocaleString('en')} edges`;
    figures.set(name, `${build.toFixed(1)} ms, fitted ${mount.toFixed(1)} ms`);
  }
  for (const { type } of typeTable) {
    const [largest] = scrollDiagrams(type).toSorted(
      (one, other) => koreanLetters(other) - koreanLetters(one),
    );
    if (!largest) continue;
    const { build, mount } = await time(21, largest);
    // The longer one first: the other would pay for warming up.
    const twice = await time(21, ...repeated(largest, 16));
    const long = await time(21, ...repeated(largest, 8));
    const growth = twice.least / long.least;
    figures.set(
      type,
      `${build.toFixed(1)} ms, fitted ${mount.toFixed(1)} ms, for twice as much ${growth.toFixed(1)} ×`,
    );
  }
  await page.close();
  return figures;
}

const korean = /[가-힢]/g;
const koreanLetters = (source: string) => source.match(korean)?.length ?? 0;

/** The source with its statements so many times, about things of other names; then without further roots, for outlines. */
function repeated(source: string, count: number): readonly string[] {
  const header = /^(?:---\n.*?\n---\n)?(?:%%.*?\n)*.*?\n/s.exec(source)?.[0] ?? '';
  const statements = source
    .slice(header.length)
    .replace(/^\s*(?:title|accTitle:|accDescr:).*\n/gm, '');
  const rename = renamings.find(({ language }) => header.includes(language))?.rename;
  const copies = Array.from({ length: count - 1 }, (_, index) => {
    const copy = statements.replace(korean, (letter) =>
      String.fromCharCode(letter.charCodeAt(0) + 1 + index),
    );
    return rename ? rename(copy, index + 1) : copy;
  });
  const withoutRoot = copies.map((copy) => copy.slice(copy.indexOf('\n') + 1));
  return [copies, withoutRoot].map((more) => source + more.join(''));
}

/** What else may stand only once: frames have numbers, the bits of a packet follow each other, use cases have short names. */
const renamings = [
  {
    language: 'eventmodeling',
    rename: (copy: string, index: number) => copy.replace(/\b0(\d)\b/g, `${index}$1`),
  },
  {
    language: 'packet',
    rename: (copy: string) =>
      copy
        .replace(/(\d+)-(\d+):/g, (_, from, to) => `+${Number(to) - Number(from) + 1}:`)
        .replace(/^(\s*)\d+:/gm, '$1+1:'),
  },
  {
    language: 'usecase',
    rename: (copy: string, index: number) =>
      Array.from(copy.matchAll(/(\w+)\("/g), ([, name = '']) => name).reduce(
        (text, name) => text.replace(new RegExp(`\\b${name}\\b`, 'g'), name + index),
        copy,
      ),
  },
];

/** Runs in the page, for the first of the sources that reads. The middle one of several runs counts. */
async function measure([engine, runs, sources]: readonly [string, number, readonly string[]]) {
  const { diagramEngine }: typeof engineModule = await import(engine);
  const limits = { limit: Infinity, outputLimit: Infinity };
  const timesOf = async (step: () => unknown) => {
    const times: number[] = [];
    for (let run = 0; run < runs; run++) {
      const start = performance.now();
      let count = 0;
      // The page's clock is too coarse for a single step.
      do {
        await step();
        count++;
      } while (performance.now() - start < 5);
      times.push((performance.now() - start) / count);
    }
    return times.toSorted((one, other) => one - other);
  };
  const reads = (source: string) => {
    try {
      return diagramEngine.parse(source, limits) !== undefined;
    } catch {
      return false;
    }
  };
  await diagramEngine.load(diagramEngine.detectType(sources[0] ?? ''));
  const source = sources.find(reads) ?? '';
  const model = diagramEngine.parse(source, limits);
  const builds = await timesOf(() => diagramEngine.render(model, limits));
  const place = document.body.appendChild(document.createElement('div'));
  const mounts = await timesOf(async () => {
    const options = {
      ...limits,
      zoom: false,
      onError(error: unknown) {
        throw error;
      },
    };
    const controller = await diagramEngine.mountAsync(place, source, options);
    place.getBoundingClientRect();
    controller.destroy();
  });
  place.remove();
  const middle = Math.floor(runs / 2);
  return { build: builds[middle] ?? NaN, mount: mounts[middle] ?? NaN, least: builds[0] ?? NaN };
}
