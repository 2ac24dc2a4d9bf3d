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
 * and for the largest sample of each type, there also how much longer for twice as much.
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
    const growth = (await time(21, ...doubled(largest))).mount / mount;
    figures.set(
      type,
      `${build.toFixed(1)} ms, fitted ${mount.toFixed(1)} ms, twice as much ${growth.toFixed(1)} ×`,
    );
  }
  await page.close();
  return figures;
}

const korean = /[가-힢]/g;
const koreanLetters = (source: string) => source.match(korean)?.length ?? 0;

/** The source with its statements once more, about things of other names; then without a second root, for outlines. */
function doubled(source: string): readonly string[] {
  const header = /^(?:---\n.*?\n---\n)?(?:%%.*?\n)*.*?\n/s.exec(source)?.[0] ?? '';
  const statements = source.slice(header.length);
  const nextLetter = (letter: string) => String.fromCharCode(letter.charCodeAt(0) + 1);
  const others = statements.replace(korean, nextLetter);
  return [others, others.slice(others.indexOf('\n') + 1)].map((more) => source + more);
}

/** Runs in the page, for the first of the sources that reads. The middle one of several runs counts. */
async function measure([engine, runs, sources]: readonly [string, number, readonly string[]]) {
  const { diagramEngine }: typeof engineModule = await import(engine);
  const limits = { limit: Infinity, outputLimit: Infinity };
  const middle = async (step: () => unknown) => {
    const times: number[] = [];
    for (let run = 0; run < runs; run++) {
      const start = performance.now();
      await step();
      times.push(performance.now() - start);
    }
    return times.toSorted((one, other) => one - other)[Math.floor(runs / 2)] ?? NaN;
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
  const build = await middle(() => diagramEngine.render(model, limits));
  const place = document.body.appendChild(document.createElement('div'));
  const mount = await middle(async () => {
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
  return { build, mount };
}
