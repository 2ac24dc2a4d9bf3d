import { chmod, mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';

/** One run of the program, as it saw it. */
interface AgentRun {
  readonly arguments: readonly string[];
  readonly prompt: string;
  /** What lay in the folder where it ran. */
  readonly files: readonly string[];
  readonly folder: string;
}

interface AgentReply {
  readonly text: string;
  /** Says its text, and then uses a tool, fails for the reason `text`, or goes on for ever. */
  readonly end?: 'tool' | 'failed' | 'hanging';
}

/**
 * Puts a program into a folder of the `PATH` that answers like the agent of this name, by the words that the
 * prompt holds. Returns how to learn of its runs.
 */
export async function installScriptedAgent(
  folder: string,
  name: 'claude' | 'codex',
  replies: Readonly<Record<string, AgentReply>> = {},
): Promise<() => Promise<readonly AgentRun[]>> {
  const log = join(folder, `${name}-runs`);
  await mkdir(folder, { recursive: true });
  await writeFile(log, '');
  const facts = JSON.stringify({ name, replies, log });
  await writeFile(join(folder, name), `#!${process.execPath}\nconst facts = ${facts};\n${program}`);
  await chmod(join(folder, name), 0o755);
  return async () => {
    const lines = (await readFile(log, 'utf8')).split('\n').filter((line) => line !== '');
    return lines.map((line): AgentRun => JSON.parse(line));
  };
}

const program = `
const { appendFileSync, readdirSync, readFileSync } = require('node:fs');
const prompt = readFileSync(0, 'utf8');
const run = { arguments: process.argv.slice(2), prompt, files: readdirSync('.'), folder: process.cwd() };
appendFileSync(facts.log, JSON.stringify(run) + '\\n');
const words = Object.keys(facts.replies).find((each) => prompt.includes(each));
const { text, end } = facts.replies[words] ?? { text: '응.' };
const tell = (event) => process.stdout.write(JSON.stringify(event) + '\\n');

const ways = {
  claude: {
    say: () => tell({ type: 'assistant', message: { content: [{ type: 'text', text }] } }),
    tool: () => tell({ type: 'assistant', message: { content: [{ type: 'tool_use', name: 'Bash' }] } }),
    fail: () => tell({ type: 'result', subtype: 'success', is_error: true, result: text }),
    finish: () => tell({ type: 'result', subtype: 'success', is_error: false, result: text }),
  },
  codex: {
    say: () => tell({ type: 'item.completed', item: { type: 'agent_message', text } }),
    tool: () => tell({ type: 'item.started', item: { type: 'command_execution', command: 'ls' } }),
    fail: () => tell({ type: 'turn.failed', error: { message: text } }),
    finish: () => tell({ type: 'turn.completed', usage: {} }),
  },
};
const way = ways[facts.name];
if (end === 'failed') {
  way.fail();
  process.exitCode = 1;
} else {
  way.say();
  if (end === 'tool') way.tool();
  if (end) setInterval(() => {}, 1000);
  else way.finish();
}
`;
