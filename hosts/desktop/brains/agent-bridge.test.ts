import { mkdtemp, readdir, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';

import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { fieldsOf } from '~/base/fields';

import { installScriptedAgent } from '../../../journeys/set-up/scripted-agent';
import { makeAgentBridge } from './agent-bridge';
import type { Page } from '../bridge';

let home: string;
let bridge: ReturnType<typeof makeAgentBridge>;
let leaving: AbortController;
let page: Page;

beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), 'vesk-agents-'));
  vi.stubEnv('PATH', home + delimiter + process.env.PATH);
  bridge = makeAgentBridge();
  leaving = new AbortController();
  page = {
    id: 'page',
    tell: vi.fn<Page['tell']>(),
    tellAll: vi.fn<Page['tellAll']>(),
    signal: leaving.signal,
    onGone: () => {},
    whenDone: async () => {},
  };
});
afterEach(async () => {
  vi.unstubAllEnvs();
  await rm(home, { recursive: true });
});

const ask = (operation: string, input = {}) => bridge.answer(operation, input, page);
const start = (agentId: string, prompt: string, choice = {}) =>
  ask('chat.analyze', { requestId: 'one', agentId, prompt, model: '', reasoning: '', ...choice });
/** How the run has ended, with what it told. */
const end = async () => {
  const run = await vi.waitFor(async () => {
    const state = fieldsOf(await ask('run.get', { runId: 'one' }));
    expect(state.status).not.toBe('running');
    return state;
  });
  const events = await ask('run.events', { runId: 'one', after: 0 });
  return [
    run.status,
    ...(Array.isArray(events) ? events.map(({ kind, text }) => [kind, text]) : []),
  ];
};

const lines = {
  claude:
    '-p --tools  --strict-mcp-config --setting-sources  --no-session-persistence ' +
    '--output-format stream-json --verbose',
  codex:
    'exec --json --ephemeral --ignore-user-config --skip-git-repo-check --sandbox read-only ' +
    '--disable shell_tool --disable unified_exec -c web_search=disabled -',
};

test.each(['claude', 'codex'] as const)('%s gets the prompt by its input only', async (name) => {
  const prompt = `안녕 $(touch ${home}/x) "; touch ${home}/y; \u2028 끝`;
  const runs = await installScriptedAgent(home, name, { 안녕: { text: '반가워.\u2028그래.' } });
  await start(name, prompt);
  expect(await end()).toEqual(['succeeded', ['message', '반가워.\u2028그래.']]);
  expect(page.tell).toHaveBeenCalledWith('run.changed', { runId: 'one' });
  const [run] = await runs();
  expect(run).toMatchObject({ prompt, files: [] });
  expect(run?.arguments.join(' ')).toBe(lines[name]);
  expect((await readdir(home)).toSorted()).toEqual([name, `${name}-runs`]);
  await expect(readdir(run?.folder ?? '')).rejects.toThrow('ENOENT');
});

test.each(['claude', 'codex'] as const)('%s is ended when it uses a tool', async (name) => {
  await installScriptedAgent(home, name, {
    도구: { text: '볼게.', end: 'tool' },
    실패: { text: '한도를 넘었어요.', end: 'failed' },
  });
  await start(name, '도구를 써 줘');
  const reason = expect.stringContaining('도구');
  expect(await end()).toEqual(['failed', ['message', '볼게.'], ['error', reason]]);
  await start(name, '실패해 줘');
  expect(await end()).toEqual(['failed', ['error', '한도를 넘었어요.']]);
});

test('a run ends when the user stops it, and when the page goes', async () => {
  await installScriptedAgent(home, 'claude', { 기다려: { text: '음', end: 'hanging' } });
  for (const stop of [() => ask('run.cancel', { runId: 'one' }), async () => leaving.abort()]) {
    await start('claude', '기다려');
    await vi.waitFor(async () => {
      expect(await ask('run.events', { runId: 'one', after: 0 })).toHaveLength(1);
    });
    await stop();
    expect(await end()).toEqual(['cancelled', ['message', '음']]);
  }
});

test('a run that is called off at once, or can’t begin, ends as well', async () => {
  const runs = await installScriptedAgent(home, 'claude', {
    기다려: { text: '음', end: 'hanging' },
  });
  const starting = start('claude', '기다려');
  await ask('run.cancel', { runId: 'one' });
  await starting;
  expect((await end())[0]).toBe('cancelled');
  expect((await runs()).length).toBeLessThan(2);

  await writeFile(join(home, 'claude'), '#!/nowhere');
  await start('claude', '안녕');
  expect(await end()).toEqual(['failed']);
  expect(await ask('run.get', { runId: 'one' })).toMatchObject({ error: expect.any(String) });
});

test('only what is installed is offered, and no name becomes an option', async () => {
  vi.stubEnv('PATH', home);
  const runs = await installScriptedAgent(home, 'claude');
  expect(await ask('agent.list')).toMatchObject([{ id: 'claude', available: true }]);
  await expect(start('codex', '안녕')).rejects.toThrow('Codex 프로그램을 찾지 못했어요');
  await expect(start('claude', '안녕', { model: '--help' })).rejects.toThrow('모델 이름');
  await start('claude', '안녕', { model: 'opus' });
  await end();
  expect((await runs())[0]?.arguments.slice(-2)).toEqual(['--model', 'opus']);
});
