import { lstat, mkdtemp, readFile, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { changeSettings, linkSettings, unlinkSettings } from './agent-settings';

const mark = "'/home/미나/vesk/tell.mjs'";
const hooks = ['SessionStart', 'Stop', 'Stop'].map((event, at) => ({
  event,
  hook: { type: 'command', command: `node ${mark} ${at}` },
}));
const link = (text: string | null) => linkSettings({ text, made: [] }, hooks, mark);

const written = `{
    "model": "opus",  "env": { "A": "\\u00e9\\"}" },
    "hooks": {
        "Stop": [ { "hooks": [{"type": "command", "command": "say done"}] } ],
        "PreToolUse": []
    }
}
`;

test.each([
  ['none', null],
  ['an empty record', '{}'],
  ['one line', '{"model":"opus","hooks":{}}'],
  ['an empty list', '{\n  "hooks": {\n    "Stop": []\n  }\n}'],
  ['hooks of the user', written],
  ['lines of Windows', written.replaceAll('\n', '\r\n')],
])('linked and unlinked, settings are as before: %s', (_name, text) => {
  const linked = link(text);
  const { hooks: now } = JSON.parse(linked.text ?? '');
  expect(now.SessionStart).toEqual([{ hooks: [hooks[0]?.hook] }]);
  expect(now.Stop.slice(-2)).toEqual(hooks.slice(1).map(({ hook }) => ({ hooks: [hook] })));
  expect(linkSettings(linked, hooks, mark)).toEqual(linked);
  expect(unlinkSettings(linked, mark)).toBe(text);

  // Another place of the program: what stood there goes.
  const moved = hooks.map(({ event, hook }) => ({
    event,
    hook: { ...hook, command: `new-${hook.command}` },
  }));
  const again = linkSettings(linked, moved, mark);
  expect(again.text).not.toContain('"node ');
  expect(unlinkSettings(again, mark)).toBe(text);
});

test('what the user changes while it is linked stays, letter by letter', () => {
  const linked = link(written);
  const edit = (text: string) =>
    text
      .replace('"model": "opus",', '"model":   "haiku",')
      .replace('"PreToolUse": []', '"PreToolUse": [ 1 ]')
      .replace(/\n\}\n$/, ',\n  "theme": "dark"}');
  expect(unlinkSettings({ ...linked, text: edit(linked.text ?? '') }, mark)).toBe(edit(written));

  // The user has put a command of theirs beside ours.
  const { text, made } = link(null);
  const joined = text?.replace(/(tell\.mjs' 0"\s*\})/, '$1, {"command": "mine"}') ?? '';
  const rest = unlinkSettings({ text: joined, made }, mark) ?? '';
  expect(JSON.parse(rest)).toEqual({
    hooks: { SessionStart: [{ hooks: [{ command: 'mine' }] }] },
  });
});

test('settings that can’t be read are left alone, and links lead where they led', async () => {
  for (const text of ['{ // mine\n}', '[]', '{"hooks": []}', '{"hooks": {"Stop": {}}}', '']) {
    expect(() => link(text), text).toThrow();
  }
  const folder = await mkdtemp(join(tmpdir(), 'vesk-settings-'));
  const [real, file] = [join(folder, 'dotfile'), join(folder, 'settings.json')];
  await writeFile(real, '{}');
  await symlink(real, file);
  await changeSettings(file, () => '{"a":1}');
  expect((await lstat(file)).isSymbolicLink()).toBe(true);
  expect(await readFile(real, 'utf8')).toBe('{"a":1}');
  await writeFile(real, Buffer.from([0x22, 0xff, 0x22]));
  await expect(changeSettings(file, () => '{}')).rejects.toThrow();
  await rm(folder, { recursive: true });
});
