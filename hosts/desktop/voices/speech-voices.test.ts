import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { afterAll, beforeAll, expect, test, vi } from 'vitest';

import { installScriptedEngine } from '../../../journeys/set-up/scripted-engine';
import { startScriptedVoice } from '../../../journeys/set-up/scripted-voice';
import { AivisEngine } from './aivis-engine';
import { makeAivisModels } from './aivis-models';
import { makeSpeechVoices } from './speech-voices';

let home: string;
beforeAll(async () => {
  home = await mkdtemp(join(tmpdir(), 'vesk-voices-'));
});
afterAll(() => rm(home, { recursive: true }));

const makeEngine = (program?: string) =>
  new AivisEngine({ program, settings: join(home, 'engine.json') });
const tellAll = vi.fn<(event: string, state: unknown) => void>();
const caller = { signal: new AbortController().signal, tell() {}, tellAll };
type Requests = ReturnType<typeof makeSpeechVoices>;
const ask = (requests: Requests, operation: string, input = {}) =>
  requests[operation]?.(input, caller);

test('a service reads Korean, tells how long it takes, and is called off', async () => {
  const voice = await startScriptedVoice();
  const options = { server: voice.address, voice: undefined, aivis: makeEngine() };
  const requests = makeSpeechVoices(options);
  const sound = await ask(requests, 'speech.compatible', { text: '-w 안녕하세요.' });
  const bytes = Buffer.from(sound instanceof Uint8Array ? sound : []);
  expect(voice.texts).toEqual(['-w 안녕하세요.']);
  expect([bytes.readUInt32LE(4), bytes.readUInt32LE(40)]).toEqual([
    bytes.length - 8,
    bytes.length - 44,
  ]);

  voice.hang(true);
  const reading = ask(requests, 'speech.compatible', { text: '끝없이' });
  await vi.waitFor(() => expect(voice.texts).toHaveLength(2));
  await ask(requests, 'speech.stop');
  await expect(reading).rejects.toThrow();
  await voice.close();
  await expect(ask(requests, 'speech.compatible', { text: '응' })).rejects.toThrow('닿지 못했어요');
});

test('the Japanese engine starts when it is needed, has its voices changed, and starts anew for the GPU', async () => {
  const missing = makeEngine(join(home, 'nothing'));
  expect(await ask(missing.requests, 'voice.engine')).toMatchObject({
    state: 'missing',
    installed: false,
    missing: ['AivisSpeech'],
  });
  await expect(missing.say({ text: 'はい' }, caller.signal)).rejects.toThrow('엔진이 없어요');

  const place = join(home, 'engine');
  const log = await installScriptedEngine(place);
  const engine = makeEngine(place);
  expect(await ask(engine.requests, 'voice.engine')).toMatchObject({ state: 'off' });
  const manner = { speed: 1.1, intonation: 1, tempo: 1, pitch: 0, volume: 1 };
  const requests = makeSpeechVoices({ server: undefined, voice: undefined, aivis: engine });
  const sound = await ask(requests, 'voice.say', { text: 'はい', styleId: 10, ...manner });
  expect(sound).toHaveLength(32_044);
  expect(await log()).toEqual([
    '--host 127.0.0.1 --port',
    'POST /audio_query 10 はい ',
    'POST /synthesis 10 {"accent_phrases":[],"speedScale":1.1,"intonationScale":1,' +
      '"tempoDynamicsScale":1,"pitchScale":0,"volumeScale":1}',
  ]);
  const running = { state: 'running', version: '1.1.0', gpu: false, gpuSetting: false };
  expect(tellAll).toHaveBeenLastCalledWith('voice.engine', expect.objectContaining(running));

  const models = makeAivisModels(engine);
  const sea = { uuid: 'sea', name: '밤바다 낭독회', version: '0.9.1', license: 'ACML-NC 1.0' };
  expect(await ask(models, 'voice.models')).toMatchObject([
    {
      license: 'ACML 1.0',
      speakers: [{ name: '아오이', styles: [{ id: 10, name: 'ノーマル', samples: 1 }, {}, {}] }],
    },
    sea,
  ]);
  expect(await ask(models, 'voice.model.uninstall', { uuid: 'aoi' })).toMatchObject([sea]);

  await ask(engine.requests, 'settings', { engineGpu: true });
  expect(await ask(engine.requests, 'voice.engine')).toMatchObject({
    gpuSetting: true,
    gpu: false,
  });
  await ask(engine.requests, 'voice.engine.restart');
  const restarted = { ...running, gpu: true, gpuSetting: true };
  await vi.waitFor(() =>
    expect(tellAll).toHaveBeenLastCalledWith('voice.engine', expect.objectContaining(restarted)),
  );
  engine.end();
});
