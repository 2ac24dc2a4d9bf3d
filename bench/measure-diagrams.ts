import { readdir } from 'node:fs/promises';
import { join } from 'node:path';

import type { Browser } from '@playwright/test';

import type * as engineModule from '../app/diagram/engine/diagram-engine';
import { seededFlowchart } from './seeded-flowchart';

const sizes = [
  { nodes: 20, edges: 30, runs: 21 },
  { nodes: 200, edges: 300, runs: 11 },
  { nodes: 1_000, edges: 1_500, runs: 3 },
  { nodes: 1_000, edges: 5_000, runs: 1 },
];

/** How long the built engine takes for one drawing, and to fit one into a scroll's column. */
export async function measureDiagrams(
  browser: Browser,
  address: string,
  folder: string,
): Promise<Map<string, string>> {
  const files = await readdir(join(folder, 'assets'));
  const engine = files.find((file) => /^diagram-engine-.*\.js$/.test(file));
  const page = await browser.newPage({ viewport: { width: 648, height: 900 } });
  await page.goto(`${address}/ko`);
  const figures = new Map<string, string>();
  for (const { nodes, edges, runs } of sizes) {
    const source = seededFlowchart(nodes, edges);
    const { build, mount } = await page.evaluate(measure, [
      `/assets/${engine}`,
      source,
      runs,
    ] as const);
    const name = `${nodes.toLocaleString('en')} nodes, ${edges.toLocaleString('en')} edges`;
    figures.set(name, `${build.toFixed(1)} ms, fitted ${mount.toFixed(1)} ms`);
  }
  await page.close();
  return figures;
}

/** Runs in the page. The middle one of several runs counts. */
async function measure([engine, source, runs]: readonly [string, string, number]) {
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
  await diagramEngine.load('flowchart');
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
