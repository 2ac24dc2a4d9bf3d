import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { rmSync } from 'node:fs';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { fieldsOf, jsonIn } from '~/base/fields';

import type { AgentProgram } from './agent-programs';
import { asGroup, endGroup } from '../program-groups';
import { linesOf } from '../text-lines';

export interface AgentAsk {
  readonly program: AgentProgram;
  /** Where the program lies. */
  readonly place: string;
  readonly model: string;
  readonly reasoning: string;
  readonly prompt: string;
  readonly signal: AbortSignal;
  /** Hears what the program says, and what it or its messages of errors tell when it fails. */
  readonly onWords: (kind: 'message' | 'error' | 'stderr', text: string) => void;
}

export interface AgentAnswer {
  readonly status: 'succeeded' | 'failed' | 'cancelled';
  readonly result: string;
}

/** How long a program may take to end once it is told to, in ms. */
const endingTime = 2_000;

/** How many letters are kept of what a program writes beside its answer. */
const keptLetters = 2_000;

/**
 * Runs an agent's program once, in an empty folder. The prompt reaches it by its input: no text of the user's is
 * ever an argument. Fails when the program can't be started.
 */
export async function runAgent(ask: AgentAsk): Promise<AgentAnswer> {
  const { program, place, model, reasoning, prompt, signal, onWords } = ask;
  const folder = await mkdtemp(join(tmpdir(), 'vesk-agent-'));
  const agent = start(place, program.argumentsFor({ model, reasoning }), folder);
  let late: NodeJS.Timeout | undefined;
  const stop = () => {
    endGroup(agent, 'SIGTERM');
    late ??= setTimeout(() => endGroup(agent, 'SIGKILL'), endingTime);
  };
  const endWithShell = () => {
    endGroup(agent, 'SIGKILL');
    rmSync(folder, { recursive: true, force: true });
  };
  process.once('exit', endWithShell);
  signal.addEventListener('abort', stop);
  if (signal.aborted) stop();

  let complaints = '';
  agent.stderr.setEncoding('utf8').on('data', (text: string) => {
    complaints = (complaints + text).slice(-keptLetters);
  });
  // It may end without reading all.
  agent.stdin.on('error', () => undefined).end(prompt);

  let [result, failure, trouble] = ['', '', ''];
  const listen = async () => {
    for await (const lines of linesOf(agent.stdout.setEncoding('utf8'))) {
      // Other programs may write between the lines that are meant for Vesk.
      for (const news of lines.map((line) => program.read(fieldsOf(jsonIn(line))))) {
        if (news.message) onWords('message', news.message);
        result = news.result ?? result;
        trouble = news.trouble ?? trouble;
        failure ||= news.failure ?? '';
        if (news.tool === undefined) continue;
        failure ||= `${program.name}가 도구(${news.tool})를 쓰려고 해서 멈췄어요.`;
        stop();
      }
    }
  };
  try {
    const [[code]] = await Promise.all([once(agent, 'close'), listen()]);
    if (signal.aborted) return { status: 'cancelled', result: '' };
    if (code === 0 && failure === '') return { status: 'succeeded', result };
    const reason = failure || trouble;
    onWords(reason ? 'error' : 'stderr', reason || complaints);
    return { status: 'failed', result: '' };
  } finally {
    clearTimeout(late);
    process.off('exit', endWithShell);
    signal.removeEventListener('abort', stop);
    await rm(folder, { recursive: true, force: true });
  }
}

function start(place: string, options: readonly string[], folder: string) {
  const way = { cwd: folder, shell: false, ...asGroup };
  if (!place.endsWith('.cmd')) return spawn(place, options, way);
  // Only this program starts such files. Nothing in the line was written by the user.
  const line = [place, ...options].map((part) => `"${part}"`).join(' ');
  const shell = process.env.ComSpec ?? 'cmd.exe';
  return spawn(shell, ['/d', '/s', '/c', `"${line}"`], { ...way, windowsVerbatimArguments: true });
}
