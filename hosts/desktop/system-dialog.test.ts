import { expect, test } from 'vitest';

import { openDialog } from './system-dialog';

/** A dialog whose program is a line for the system's shell. */
const ask = (...lines: readonly string[]) =>
  openDialog({ [process.platform]: lines.map((line) => ['/bin/sh', '-c', line]) });

test.each<[string, readonly string[], string | null]>([
  ['what was chosen', ['echo /집/볼트'], '/집/볼트\n'],
  ['nothing when it is closed', ['echo "Gtk-WARNING: theme" >&2; exit 1', 'echo other'], ''],
  [
    'the next one’s answer when it can’t show',
    ['echo "cannot open display: " >&2; exit 1', 'echo b'],
    'b\n',
  ],
  ['the next one’s answer when it breaks down', ['kill -ABRT $$', 'echo b'], 'b\n'],
  ['null when none can open', ['exit 127'], null],
])('a dialog tells %s', async (_case, lines, answer) => {
  expect(await ask(...lines)).toBe(answer);
});

test('who asks again gets one dialog, not two', async () => {
  const first = ask('exec sleep 60');
  expect(await ask('echo b')).toBe('b\n');
  expect(await first).toBe('');
});
