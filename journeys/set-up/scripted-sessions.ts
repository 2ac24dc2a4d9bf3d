import { spawn } from 'node:child_process';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';

import { fieldsOf, textOf, type Fields } from '~/base/fields';

interface HookEnd {
  readonly code: number | null;
  readonly output: string;
  readonly errors: string;
}

interface ScriptedSession {
  /** Something happens in the session. Returns what the commands in the agent's settings print, as JSON. */
  happen(event: string, facts?: Fields): Promise<Fields>;
  /** What the session was woken with while it waited for its user, oldest first. */
  readonly wishes: readonly string[];
  /** Ends all that still runs, as when the user settles a question in the agent's own window. */
  settle(): void;
}

/** Plays a session of the coding agent whose settings lie in `home`: it runs what they say, as the agent does. */
export function playSession(home: string, session: string, cwd: string): ScriptedSession {
  const wishes: string[] = [];
  const running = new Set<() => void>();
  const run = (command: string, input: Fields): Promise<HookEnd> => {
    const hook = spawn(command, { shell: true, detached: true });
    const stop = () => {
      if (hook.pid) process.kill(-hook.pid);
    };
    running.add(stop);
    let [output, errors] = ['', ''];
    hook.stdout.on('data', (text: Buffer) => (output += text.toString()));
    hook.stderr.on('data', (text: Buffer) => (errors += text.toString()));
    hook.stdin.on('error', () => undefined).end(JSON.stringify(input));
    return new Promise((resolve) => {
      hook.once('close', (code) => {
        running.delete(stop);
        resolve({ code, output, errors });
      });
    });
  };
  return {
    wishes,
    async happen(event, facts = {}) {
      const settings = fieldsOf(JSON.parse(await readFile(join(home, 'settings.json'), 'utf8')));
      const groups = fieldsOf(settings.hooks)[event];
      const hooks = (Array.isArray(groups) ? groups : [])
        .flatMap((group) => fieldsOf(group).hooks)
        .map(fieldsOf);
      const input = { session_id: session, cwd, hook_event_name: event, ...facts };
      const ends = hooks.map(async ({ command, asyncRewake }) => {
        const end = run(textOf(command), input);
        if (asyncRewake !== true) return end;
        void end.then(({ code, errors }) => {
          if (code === 2) wishes.push(errors);
        });
        return undefined;
      });
      const said = (await Promise.all(ends)).map((end) => end?.output ?? '').join('');
      return said === '' ? {} : fieldsOf(JSON.parse(said));
    },
    settle() {
      for (const stop of running) stop();
    },
  };
}
