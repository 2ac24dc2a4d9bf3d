import { mkdir, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { afterAll, beforeAll, expect, test } from 'vitest';

import { fieldsOf } from '~/base/fields';

import { listen } from '../../site/loopback';
import { makeCharacterModels } from './character-models';

let home: string;
let address: string;
const folder = () => join(home, 'Servant');
const caller = {
  signal: new AbortController().signal,
  tell: () => undefined,
  tellAll: () => undefined,
};
const server = createServer();

beforeAll(async () => {
  home = await mkdtemp(join(tmpdir(), 'vesk-models-'));
  await mkdir(join(folder(), '인형'), { recursive: true });
  await writeFile(join(folder(), '상자 #1.VRM'), 'box');
  await writeFile(join(folder(), '인형/인형.model3.json'), '{}');
  await writeFile(join(folder(), '메모.txt'), 'x');
  await writeFile(join(home, 'secret.json'), 'secret');
  await symlink(join(home, 'secret.json'), join(folder(), 'link.json'));
  address = `http://127.0.0.1:${await listen(server, 0, '127.0.0.1')}`;
});

afterAll(async () => {
  server.close();
  await rm(home, { recursive: true });
});

test('models are offered with their files, and nothing beside them', async () => {
  const { requests, send } = makeCharacterModels(folder());
  server.on('request', ({ url = '' }, response) => {
    if (!send(new URL(url, address).pathname, response)) response.writeHead(418).end();
  });
  const list = await requests.models?.({}, caller);
  const models = Array.isArray(list) ? list.map(fieldsOf) : [];
  expect(models.map(({ id, name, kind }) => [id, name, kind])).toEqual([
    ['상자 #1.VRM', '상자 #1', 'vrm'],
    ['인형/인형.model3.json', '인형', 'live2d'],
  ]);

  const url = String(models[0]?.url);
  const ask = async (path: string) => {
    const answer = await fetch(address + path);
    return [answer.status, await answer.text()];
  };
  const beside = (name: string) => url.replace(/[^/]+$/, name);
  expect(await ask(url)).toEqual([200, 'box']);
  // Asked for each time, so that a missing one is no failure.
  expect(await ask(beside('vesk-poses.json'))).toEqual([204, '']);
  expect(await ask(beside('hair.png'))).toEqual([404, '']);
  expect(await ask(beside('link.json'))).toEqual([404, '']);
  expect(await ask(beside('..%2fsecret.json'))).toEqual([404, '']);
  expect(await ask('/models/guessed/상자 #1.VRM')).toEqual([418, '']);

  expect(await requests['models.core']?.({}, caller)).toBeNull();
  await writeFile(join(folder(), 'live2dcubismcore.min.js'), 'core()');
  expect(await ask('/vendor/live2dcubismcore.min.js')).toEqual([200, 'core()']);
  expect(await requests['models.core']?.({}, caller)).toMatch(/^sha384-/);
});
