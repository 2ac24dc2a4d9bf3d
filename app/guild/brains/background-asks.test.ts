import { afterEach, expect, test, vi } from 'vitest';

import { defaultServants } from '../people/servant-record';
import { setAnswering } from '../talk/answering';
import { askBackground, askLocal, GaveWay, whenQuiet } from './background-asks';
import { allBrains, noModels, registerBrain, type AskOptions, type Brain } from './brains';

const stops: (() => void)[] = [];
afterEach(() => {
  for (const stop of stops.splice(0)) stop();
});

function addBrain(id: string, local: boolean, models: readonly string[]): readonly AskOptions[] {
  const asked: AskOptions[] = [];
  const option = { description: '', reasoningLevels: [], defaultReasoning: '' };
  const brain: Brain = {
    id,
    name: id,
    note: '',
    traits: { metered: !local, followsMarks: !local, local },
    ready: () => true,
    models: async () => ({
      ...noModels(''),
      available: true,
      modelOptions: models.map((model) => ({ ...option, id: model, name: model })),
    }),
    async ask(options) {
      asked.push(options);
      return `${id} ${options.model}`;
    },
  };
  stops.push(registerBrain(brain));
  return asked;
}

test('a local model is asked first, the servant’s own before others', async () => {
  const [servant] = defaultServants(0);
  if (!servant) throw new Error();
  const asked = addBrain('claude', false, []);
  expect(await askLocal(servant, '')).toBeNull();
  expect(await askBackground(servant, '')).toBe('claude ');
  expect(asked).toMatchObject([{ timeout: 120_000 }]);
  addBrain('ollama', true, ['text-EMBED', 'qwen']);
  addBrain('connect:home', true, ['gemma']);
  const atHome = { ...servant, agentId: 'connect:home' };
  expect(await askBackground(servant, '')).toBe('ollama qwen');
  expect(await askBackground(atHome, '')).toBe('connect:home gemma');
  expect(await askBackground({ ...atHome, model: 'large' }, '')).toBe('connect:home large');
});

test('an ask that is called off ends, also while a brain still looks for its models', async () => {
  const [servant] = defaultServants(0);
  if (!servant) throw new Error();
  addBrain('claude', false, []);
  addBrain('ollama', true, ['qwen']);
  const [, home] = allBrains();
  if (!home) throw new Error();
  stops.push(registerBrain({ ...home, models: () => new Promise(() => {}) }));
  const calling = new AbortController();
  const asked = askLocal(servant, '', calling.signal);
  calling.abort();
  await expect(asked).resolves.toBeNull();
});

test('what is asked beside the talk waits for silence, comes one by one and gives way', async () => {
  const asked: string[] = [];
  const ends = new Map<string, (answer: string) => void>();
  const begin = (name: string) =>
    whenQuiet(() => {
      asked.push(name);
      return new Promise<string>((resolve) => ends.set(name, resolve));
    });
  setAnswering('ari', 'wait');
  const first = begin('first');
  const second = expect(begin('second')).rejects.toBeInstanceOf(GaveWay);
  const third = begin('third');
  setAnswering('codex', 'wait');
  setAnswering('ari', null);
  await Promise.resolve();
  expect(asked).toEqual([]);

  setAnswering('codex', null);
  await vi.waitFor(() => expect(asked).toEqual(['first']));
  ends.get('first')?.('하나');
  await expect(first).resolves.toBe('하나');
  await vi.waitFor(() => expect(asked).toEqual(['first', 'second']));
  setAnswering('ari', 'wait');
  await second;
  expect(asked).toHaveLength(2);
  setAnswering('ari', null);
  await vi.waitFor(() => expect(asked).toHaveLength(3));
  ends.get('third')?.('셋');
  await expect(third).resolves.toBe('셋');
});
