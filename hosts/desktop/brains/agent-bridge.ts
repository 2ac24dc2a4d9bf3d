import type { Bridge } from '../bridge';
import { agentPrograms, findProgram } from './agent-programs';
import { runAgent, type AgentAnswer, type AgentAsk } from './agent-run';
import { makeServantBridge } from '../servant-bridge';

interface RunEvent {
  readonly seq: number;
  readonly kind: string;
  readonly text: string;
}

interface Run {
  state:
    | AgentAnswer
    | { readonly status: 'running' }
    | { readonly status: 'failed'; readonly error: string };
  readonly events: RunEvent[];
  readonly stopping: AbortController;
}

/** How many runs are kept, for pages that have not asked for their end yet. */
const mostRuns = 100;

/** Answers `zem`: agents that are installed on the computer answer as brains, one run of a program each time. */
export function makeAgentBridge(): Bridge {
  const runs = new Map<unknown, Run>();
  const runOf = (id: unknown): Run => {
    const run = runs.get(id);
    if (!run) throw new Error('이 답은 이제 없어요.');
    return run;
  };

  return makeServantBridge(
    {
      async 'agent.list'() {
        const places = await Promise.all(agentPrograms.map(findProgram));
        return agentPrograms
          .filter((_program, at) => places[at] !== null)
          .map(({ id, models }) => ({ id, available: true, modelOptions: models }));
      },
      async 'chat.analyze'({ requestId: runId, agentId, ...input }, caller) {
        const [model, reasoning] = [nameIn(input.model), nameIn(input.reasoning)];
        // It may be called off before it has begun.
        const stopping = new AbortController();
        const run: Run = { state: { status: 'running' }, events: [], stopping };
        for (const [id, { state }] of runs) {
          if (runs.size >= mostRuns && state.status !== 'running') runs.delete(id);
        }
        runs.set(runId, run);
        const tell = () => caller.tell('run.changed', { runId });
        const signal = AbortSignal.any([caller.signal, stopping.signal]);
        const program = agentPrograms.find(({ id }) => id === agentId);
        const place = program && (await findProgram(program));
        if (!place) {
          runs.delete(runId);
          throw new Error(notInstalled(program?.name ?? String(agentId)));
        }
        const onWords: AgentAsk['onWords'] = (kind, text) => {
          run.events.push({ seq: run.events.length + 1, kind, text });
          tell();
        };
        const ask = { program, place, model, reasoning, prompt: String(input.prompt) };
        const running = runAgent({ ...ask, signal, onWords }).catch((error: unknown) => {
          console.error(`${program.id} can't be run: ${String(error)}`);
          return { status: 'failed', error: `${program.name} 프로그램을 켜지 못했어요.` } as const;
        });
        void running.then((state) => {
          run.state = state;
          tell();
        });
      },
      'run.get': async ({ runId }) => runOf(runId).state,
      'run.events': async ({ runId, after }) =>
        runOf(runId).events.filter(({ seq }) => seq > Number(after)),
      'run.cancel': async ({ runId }) => runOf(runId).stopping.abort(),
    },
    ['main'],
  );
}

const notInstalled = (name: string): string =>
  `이 컴퓨터에서 ${name} 프로그램을 찾지 못했어요 — 서번트 설정의 두뇌에서 다른 것을 골라 주세요.`;

/** Checks the name of a model or a level, which becomes an argument. */
function nameIn(value: unknown): string {
  const name = typeof value === 'string' ? value : '';
  if (/^(?:\w[\w.:/@[\]-]*)?$/.test(name)) return name;
  throw new Error('모델 이름에 쓸 수 없는 글자가 있어요.');
}
