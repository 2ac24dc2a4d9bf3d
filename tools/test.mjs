// `npm test`: everything that must hold. It ends with what the steps that failed said last. The last line sums
// up the unit tests and the journeys; any other step that fails counts as one failure.
import { spawn } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { join } from 'node:path';

import { installPackages, root, toolEnvironment } from './prepare.mjs';
import { prepareSafariEngine, prepareTestBrowser } from './test-browser.mjs';
import { startTestDatabase } from './test-database.mjs';

let passed = 0;
let failed = 0;
/** What the steps that failed said last, by their names. @type {Map<string, string>} */
const failedSteps = new Map();
let isInterrupted = false;

installPackages({ forTests: true });
const hasBrowser = prepareTestBrowser();
if (!hasBrowser) countFailures('Browser', 1, '');
prepareSafariEngine();
// Where it has to be installed, the first steps go on meanwhile.
const starting = startTestDatabase();

// A build of its own: whoever else starts or tests the application here meanwhile makes another one.
mkdirSync(join(root, 'build'), { recursive: true });
const build = mkdtempSync(join(root, 'build', 'test-'));
process.on('exit', () => rmSync(build, { recursive: true }));
// The program that runs is interrupted, too. It puts its things away before this one ends.
process.on('SIGINT', () => {
  isInterrupted = true;
});

await step('Format', 'oxfmt --check .');
await step('Lint', 'oxlint --type-aware --deny-warnings .');
await step('Types', 'tsc --noEmit');
await step('Unit tests', hasBrowser ? 'vitest run' : 'vitest run --project node');
const VESK_TEST_DATABASE = await starting;
if (VESK_TEST_DATABASE) {
  await step('Site on PostgreSQL', 'vitest run --project node hosts/site', { VESK_TEST_DATABASE });
}
const isBuilt = await step('Build', 'vite build --logLevel warn --bypass-lock');
if (isBuilt && hasBrowser) await step('Journeys', 'playwright test --config journeys');

for (const [name, lastWords] of failedSteps) console.log(`\n── Failed: ${name}\n${lastWords}`);
console.log(`${passed} passed, ${failed} failed`);
process.exitCode = failed > 0 ? 1 : 0;

/**
 * Runs a command and counts what it tells in its last line "N passed, N failed", if it has one.
 * @param {string} name
 * @param {string} command
 * @param {Record<string, string>} [settings]
 * @returns {Promise<boolean>} whether nothing failed
 */
async function step(name, command, settings) {
  console.log(`\n── ${name}`);
  const program = spawn(command, {
    cwd: root,
    env: { ...toolEnvironment, CI: 'true', VESK_BUILD: build, ...settings },
    shell: true,
    stdio: ['ignore', 'pipe', 'pipe'],
  });
  let output = '';
  for (const stream of [program.stdout, program.stderr]) {
    stream.setEncoding('utf8').on('data', (/** @type {string} */ part) => {
      process.stdout.write(part);
      output = (output + part).slice(-8000);
    });
  }
  const code = await new Promise((resolve) => program.on('close', resolve));
  if (isInterrupted) process.exit(130);
  const [, passes, failures] = [...output.matchAll(/^(\d+) passed, (\d+) failed$/gm)].at(-1) ?? [];
  passed += Number(passes ?? 0);
  return countFailures(name, Number(failures ?? 0) || (code === 0 ? 0 : 1), output);
}

/**
 * @param {string} name
 * @param {number} failures
 * @param {string} lastWords
 */
function countFailures(name, failures, lastWords) {
  if (failures > 0) failedSteps.set(name, lastWords);
  failed += failures;
  return failures === 0;
}
