import { execFileSync } from 'node:child_process';
import { fileURLToPath } from 'node:url';

import { build } from 'vite';
import { expect, it } from 'vitest';

/** Runs an expression over the exports of a file here, in a process that lives in another time zone. */
async function runIn(zone: string, file: string, expression: string): Promise<unknown> {
  const entry = fileURLToPath(new URL(file, import.meta.url));
  const built = await build({
    configFile: false,
    logLevel: 'silent',
    build: { write: false, minify: false, lib: { entry, formats: ['es'] } },
  });
  const [bundle] = [built].flat();
  const code = bundle && 'output' in bundle ? bundle.output[0].code : '';
  const program = `${code}\nconsole.log(JSON.stringify(${expression}))`;
  const env = { ...process.env, TZ: zone };
  const text = execFileSync(process.execPath, ['--input-type=module', '-e', program], { env });
  return JSON.parse(text.toString());
}

// In New York clocks went from 2 to 3 on 10 March 2024, and from 2 back to 1 on 3 November.

it('steps through days and hours that are longer or shorter', async () => {
  const ticks = await runIn(
    'America/New_York',
    './ticks.ts',
    `[['1day', 2, 9, 12], ['1hour', 10, 3, 3]].map(([step, month, from, to]) =>
       explicitTicks(step, 'sunday', +new Date(2024, month, from), +new Date(2024, month, to, 4), 99)
         .map((tick) => new Date(tick).toISOString().slice(8, 16)))`,
  );
  expect(ticks).toEqual([
    ['09T05:00', '10T05:00', '11T04:00', '12T04:00'],
    ['03T04:00', '03T05:00', '03T06:00', '03T07:00', '03T08:00', '03T09:00'],
  ]);
});

it('keeps the hour over days, not over hours', async () => {
  const ends = await runIn(
    'America/New_York',
    './duration.ts',
    `['1d', '24h', '1w', '1M'].map((text) =>
       new Date(addDuration(+new Date(2024, 2, 9, 12), parseDuration(text))).getHours())`,
  );
  expect(ends).toEqual([12, 13, 12, 12]);
});
