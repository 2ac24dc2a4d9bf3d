// `npm test`: everything that must hold. The last line sums up the unit tests and the journeys; any other
// step that fails counts as one failure.
import { spawn } from 'node:child_process';

import { buildApplication, installPackages, root, run, toolEnvironment } from './prepare.mjs';
import { prepareTestBrowser } from './test-browser.mjs';

let passed = 0;
let failed = 0;

installPackages();
prepareTestBrowser();
check('Format', () => run('oxfmt --check .'));
check('Lint', () => run('oxlint --type-aware --deny-warnings .'));
check('Types', () => run('tsc --noEmit'));
await runTests('Unit tests', 'vitest run');
if (check('Build', buildApplication)) {
  await runTests('Journeys', 'playwright test --config journeys');
}
console.log(`${passed} passed, ${failed} failed`);
process.exitCode = failed > 0 ? 1 : 0;

/**
 * @param {string} name
 * @param {() => boolean} step
 */
function check(name, step) {
  console.log(`\n── ${name}`);
  const succeeded = step();
  if (!succeeded) {
    console.log(`${name}: failed`);
    failed++;
  }
  return succeeded;
}

/**
 * Runs a command that ends with the line "N passed, N failed" and adds it up.
 * @param {string} name
 * @param {string} command
 */
async function runTests(name, command) {
  console.log(`\n── ${name}`);
  const tests = spawn(command, {
    cwd: root,
    env: { ...toolEnvironment, CI: 'true' },
    shell: true,
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  let output = '';
  tests.stdout.on('data', (/** @type {Buffer} */ part) => {
    process.stdout.write(part);
    output = (output + part.toString()).slice(-1000);
  });
  const code = await new Promise((resolve) => tests.on('close', resolve));
  const counts = /(\d+) passed, (\d+) failed\s*$/.exec(output);
  const failures = Number(counts?.[2] ?? 0);
  passed += Number(counts?.[1] ?? 0);
  failed += code === 0 && counts ? failures : Math.max(1, failures);
}
