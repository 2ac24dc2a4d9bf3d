import { userEvent } from 'vitest/browser';
import { expect, test } from 'vitest';

import { addBackHandler } from './back-button';

test('Escape goes to the newest that is meant by it', async () => {
  document.body.innerHTML = '<input id="scroll" /><div id="music"><input /></div>';
  const heard: string[] = [];
  const stops = [
    addBackHandler(() => heard.push('page')),
    addBackHandler(() => heard.push('music'), '#music'),
  ];
  const pressIn = async (place: string) => {
    document.querySelector<HTMLElement>(place)?.focus();
    await userEvent.keyboard('{Escape}');
  };
  await pressIn('#music input');
  await pressIn('#scroll');
  stops[0]?.();
  // Nobody above the page: the field itself hears it.
  document.querySelector('#scroll')?.addEventListener('keydown', () => heard.push('scroll'));
  await pressIn('#scroll');
  expect(heard).toEqual(['music', 'page', 'scroll']);
  stops[1]?.();
});
