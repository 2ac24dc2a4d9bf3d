import { useEffect, useLayoutEffect, useState } from 'react';
import { afterEach, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';

import { CrashScreen } from './crash-screen';
import { expectedScreen, lazyScreen, preloadScreens } from './lazy-screen';
import { clearPage, drawPage } from '../styles/test-page';

afterEach(() => {
  vi.restoreAllMocks();
  clearPage();
});

const tryAgain = () => userEvent.click(page.getByRole('button', { name: '다시 시도' }));

it('says what failed to draw, and draws it again on request', async () => {
  const told = vi.spyOn(console, 'error').mockImplementation(() => undefined);
  let isBroken = true;
  const Clock = () => {
    // oxlint-disable-next-line no-throw-literal
    if (isBroken) throw '바늘이 없어요';
    return <p>열두 시</p>;
  };
  drawPage(
    <CrashScreen>
      <Clock />
    </CrashScreen>,
  );
  await expect.element(page.getByRole('alert')).toHaveTextContent('화면을 그리다 멈췄어요');
  const [message, blank, ...where] = (document.querySelector('pre')?.textContent ?? '').split('\n');
  expect([message, blank]).toEqual(['바늘이 없어요', '']);
  expect(where[0]).toContain('Clock');
  expect(where.length).toBeLessThanOrEqual(4);
  expect(told).toHaveBeenCalledWith('[vesk] 화면을 그리다 멈췄습니다', '바늘이 없어요');

  isBroken = false;
  await tryAgain();
  await expect.element(page.getByText('열두 시')).toBeVisible();
});

it('keeps to the part that fails, until it shows something else', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => undefined);
  const Tab = ({ name }: { readonly name: string }) => {
    if (name === '시세') throw new Error('값이 없어요');
    return <p>{name}</p>;
  };
  const draw = (name: string) =>
    drawPage(
      <CrashScreen>
        <nav>단계</nav>
        <CrashScreen part={name}>
          <Tab name={name} />
        </CrashScreen>
      </CrashScreen>,
    );
  draw('시세');
  await expect.element(page.getByRole('alert')).toHaveTextContent('값이 없어요');
  await expect.element(page.getByText('단계')).toBeVisible();
  draw('퀘스트');
  await expect.element(page.getByText('퀘스트')).toBeVisible();
  expect(page.getByRole('alert').query()).toBeNull();
});

it('fetches a screen once, and again after a failure', async () => {
  const load = vi
    .fn<() => Promise<({ name }: { name: string }) => string>>()
    .mockRejectedValueOnce(new TypeError('Failed to fetch dynamically imported module: /map.js'))
    .mockResolvedValue(({ name }) => `지도: ${name}`);
  const Map = lazyScreen(load, '기다리는 중');
  drawPage(<Map name="등대섬" />);
  await expect.element(page.getByRole('alert')).toHaveTextContent('필요한 파일을 받지 못했어요.');
  await tryAgain();
  await expect.element(page.getByText('지도: 등대섬')).toBeVisible();
  clearPage();
  drawPage(<Map name="부두" />);
  expect(document.querySelector('main')?.textContent).toBe('지도: 부두');
  expect(load).toHaveBeenCalledTimes(2);
});

it('shows a screen whose code arrives in the moment in which it is first drawn', async () => {
  let arrive = (_screen: () => string) => {};
  const arrival = new Promise<() => string>((resolve) => (arrive = resolve));
  const Map = lazyScreen(() => arrival);
  void Map.preload();
  const Page = () => {
    const [isOpen, setOpen] = useState(false);
    useLayoutEffect(() => {
      if (isOpen) arrive(() => '지도');
    }, [isOpen]);
    // Not within a press, after which React does all at once.
    useEffect(() => void setTimeout(() => setOpen(true)), []);
    return isOpen && <Map />;
  };
  drawPage(<Page />);
  await expect.element(page.getByText('지도')).toBeVisible();
});

it('fetches expected screens one after another, and what is asked for meanwhile at once', async () => {
  const begun: string[] = [];
  const endings: (() => void)[] = [];
  const screen = (name: string) =>
    expectedScreen(async () => {
      begun.push(name);
      await new Promise<void>((resolve) => endings.push(resolve));
      return () => name;
    });
  const [, , Wall] = [screen('문'), screen('창'), screen('벽')];
  const all = preloadScreens();
  drawPage(<Wall />);
  await expect.element(page.getByText('불러오는 중…')).toBeVisible();
  expect(begun).toEqual(['문', '벽']);
  endings[1]?.();
  await expect.element(page.getByText('벽')).toBeVisible();
  endings[0]?.();
  await expect.poll(() => begun).toEqual(['문', '벽', '창']);
  endings[2]?.();
  await all;
});
