import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { expect, test, vi } from 'vitest';
import { WebSocket } from 'ws';

import { startScriptedModel } from '../../journeys/set-up/scripted-model';
import { openDoor } from './door';
import { packFrame, readFrame } from './frames';
import { makeLocalModels } from './brains/local-models';
import { makeServantBridge } from './servant-bridge';
import { WindowTokens } from './window-tokens';

test('a page asks, and a model that hangs doesn’t keep the shell from ending', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'vesk-page-'));
  const model = await startScriptedModel();
  model.answer('안녕', { text: '', end: 'hanging' });
  const tokens = await WindowTokens.open(join(folder, 'key'));
  const bridges = { servant: makeServantBridge(makeLocalModels(model)) };
  const door = await openDoor({ folder, port: 0, tokens, script: '', bridges });

  const { origin, host } = new URL(door.address);
  const page = new WebSocket(`ws://${host}/shell`, { headers: { origin } });
  const heard: unknown[] = [];
  page.on('message', (data: Buffer) => heard.push(readFrame(new Uint8Array(data)).message));
  const send = (message: Readonly<Record<string, unknown>>) =>
    page.send(packFrame({ message, bytes: null }));
  const ask = (id: number, operation: string, input = {}) =>
    send({ id, bridge: 'servant', operation, input });
  await new Promise((resolve) => page.once('open', resolve));
  send({ token: tokens.make({}), page: 'page' });
  ask(1, 'local.models');
  ask(2, 'voice.say');
  await vi.waitFor(() => {
    expect(heard).toContainEqual(
      expect.objectContaining({ id: 1, result: { running: true, models: [{ id: 'scripted' }] } }),
    );
    const error = expect.stringContaining('지원하지 않는 서번트 명령');
    expect(heard).toContainEqual(expect.objectContaining({ id: 2, error }));
  });

  ask(3, 'local.chat', { requestId: 'one', model: 'scripted', prompt: '안녕' });
  await vi.waitFor(() => expect(model.asks).toHaveLength(2));
  await door.close();
  await vi.waitFor(() => expect(model.asks[1]?.isCalledOff).toBe(true));
  await model.close();
  await rm(folder, { recursive: true });
});
