import { afterEach, describe, expect, it, vi } from 'vitest';

import { matchesQuery } from './choice-list';
import { closeLayer, closeOwnerLayers, layerStore, modal, pick } from './layers';

afterEach(() => {
  for (const { id } of layerStore.get()) closeLayer(id);
});

it('settles a layer once, whatever closes it', async () => {
  const onClose = vi.fn();
  const dialog = modal({ onClose });
  const picked = pick({ items: [{ label: '유나', value: 7 }] });
  const id = layerStore.get().at(-1)?.id ?? 0;
  closeLayer(id, 7);
  closeLayer(id, 8);
  dialog.close();
  dialog.close();
  expect(await picked).toBe(7);
  expect(onClose).toHaveBeenCalledOnce();
  expect(layerStore.get()).toEqual([]);
});

it('closes what one plug-in opened and nothing else', async () => {
  const onClose = vi.fn();
  modal({ owner: '시계', onClose });
  modal({ title: '남는 창' });
  const picked = pick({ items: [], owner: '시계' });
  closeOwnerLayers('시계');
  expect(onClose).toHaveBeenCalledOnce();
  expect(await picked).toBeNull();
  expect(layerStore.get()).toHaveLength(1);
});

describe('matchesQuery', () => {
  const item = { label: '안개 파수꾼', hint: 'Project/Lighthouse', group: '파일' };
  it.each([
    ['', true],
    ['  lightHOUSE   안개 ', true],
    ['파일 파수', true],
    ['안개 고래', false],
  ])('%j: %s', (query, found) => expect(matchesQuery(item, query)).toBe(found));
});
