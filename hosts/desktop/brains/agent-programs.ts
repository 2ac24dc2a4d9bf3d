import { access, constants } from 'node:fs/promises';
import { delimiter, isAbsolute, join } from 'node:path';

import { fieldsOf, recordsOf, textOf, textsOf, type Fields } from '~/base/fields';

/** What a line of a program's output means for its answer. */
interface AgentNews {
  /** Something that it says. */
  readonly message?: string;
  /** All that it has to say. */
  readonly result?: string;
  /** It has failed, and why. */
  readonly failure?: string;
  /** What went wrong, although it goes on: the reason if it fails in the end. */
  readonly trouble?: string;
  /** It uses a tool, which it must not. */
  readonly tool?: string;
}

interface AgentModel {
  readonly id: string;
  readonly name: string;
  readonly reasoningLevels: readonly string[];
}

/** An agent that is installed on the user's computer as a program, and answers as a servant's brain. */
export interface AgentProgram {
  readonly id: string;
  readonly name: string;
  /** The models that it knows by lasting names, with the levels at which they can reason. */
  readonly models: readonly AgentModel[];
  /** Has it answer what it reads, and do nothing else. Empty texts stand for its own choice. */
  argumentsFor(choice: { readonly model: string; readonly reasoning: string }): readonly string[];
  read(event: Fields): AgentNews;
}

/** The arguments for a choice that was made. */
const when = (choice: string, ...args: readonly string[]) => (choice === '' ? [] : args);

const claude: AgentProgram = {
  id: 'claude',
  name: 'Claude',
  models: [
    { id: 'opus', name: 'Opus', reasoningLevels: ['low', 'medium', 'high'] },
    { id: 'sonnet', name: 'Sonnet', reasoningLevels: ['low', 'medium', 'high'] },
    { id: 'haiku', name: 'Haiku', reasoningLevels: [] },
  ],
  argumentsFor: ({ model, reasoning }) => [
    ...['-p', '--tools', '', '--strict-mcp-config', '--setting-sources', ''],
    ...['--no-session-persistence', '--output-format', 'stream-json', '--verbose'],
    ...when(model, '--model', model),
    ...when(reasoning, '--effort', reasoning),
  ],
  read({ type, subtype, is_error: isError, result, errors, message }) {
    if (type === 'result') {
      const isDone = subtype === 'success' && isError !== true;
      if (isDone) return { result: textOf(result) };
      return { failure: textOf(result) || textsOf(errors).join(' ') || textOf(subtype) };
    }
    if (type !== 'assistant') return {};
    const { content } = fieldsOf(message);
    const parts = recordsOf(content);
    const tool = parts.find((part) => textOf(part.type).endsWith('tool_use'));
    if (tool) return { tool: textOf(tool.name) };
    return {
      message: parts.map((part) => (part.type === 'text' ? textOf(part.text) : '')).join(''),
    };
  },
};

/** All else that Codex reports of its work are tools. */
const codexWords = ['agent_message', 'reasoning', 'todo_list', 'error'];

const codex: AgentProgram = {
  id: 'codex',
  name: 'Codex',
  models: [],
  argumentsFor: ({ model, reasoning }) => [
    ...['exec', '--json', '--ephemeral', '--ignore-user-config', '--skip-git-repo-check'],
    ...['--sandbox', 'read-only', '--disable', 'shell_tool', '--disable', 'unified_exec'],
    ...['-c', 'web_search=disabled'],
    ...when(model, '--model', model),
    ...when(reasoning, '-c', `model_reasoning_effort=${reasoning}`),
    '-',
  ],
  read({ type, item, message, error }) {
    if (type === 'turn.failed') return { failure: textOf(fieldsOf(error).message) };
    if (type === 'error') return { trouble: textOf(message) };
    const { type: kind, text } = fieldsOf(item);
    if (typeof kind !== 'string') return {};
    if (!codexWords.includes(kind)) return { tool: kind };
    return type === 'item.completed' && kind === 'agent_message' ? { message: textOf(text) } : {};
  },
};

export const agentPrograms: readonly AgentProgram[] = [claude, codex];

/** Where the program lies, or null when it isn't installed. */
export async function findProgram({ id }: AgentProgram): Promise<string | null> {
  const { PATH = '' } = process.env;
  const names = process.platform === 'win32' ? [`${id}.exe`, `${id}.cmd`] : [id];
  const folders = PATH.split(delimiter).filter(isAbsolute);
  for (const place of folders.flatMap((folder) => names.map((name) => join(folder, name)))) {
    const isThere = await access(place, constants.X_OK).then(
      () => true,
      () => false,
    );
    if (isThere) return place;
  }
  return null;
}
