import { afterEach, beforeEach, expect, it } from 'vitest';
import { page, userEvent } from 'vitest/browser';

import { clearPage, drawPage } from '../styles/test-page';
import { installSoundClickHook, soundCueFor } from './click-sounds';
import { loadSounds, uiSound } from './ui-sound';

it.each([
  ['<button>', 'press'],
  ['<a href="/">', 'press'],
  ['<input type="checkbox" checked>', 'toggle-on'],
  ['<input type="checkbox">', 'toggle-off'],
  ['<button role="switch" aria-checked="false">', 'toggle-on'],
  ['<button aria-pressed="mixed">', 'toggle-off'],
  ['<button role="radio" aria-checked="true">', 'select'],
  ['<button role="tab">', 'select'],
  ['<button role="menuitem">', 'select'],
  ['<button aria-expanded="false">', 'open'],
  ['<button aria-expanded="true">', 'close'],
  ['<details open><summary>', 'close'],
  ['<details><summary>', 'open'],
  ['<button data-sfx="success">', 'success'],
  ['<div data-sfx="off"><button aria-expanded="true">', null],
  ['<div data-sfx="off"><button data-sfx="" role="tab">', 'select'],
])('hears %s as %s', (markup, cue) => {
  const place = document.createElement('div');
  place.innerHTML = markup;
  const control = [...place.querySelectorAll('button, a, input, summary')].at(-1);
  expect(control && soundCueFor(control)).toBe(cue);
});

let stop: () => void;
beforeEach(async () => {
  stop = installSoundClickHook();
  await loadSounds();
});
afterEach(() => {
  stop();
  uiSound.setEnabled(true);
  localStorage.removeItem('vesk-ui-sfx');
  clearPage();
});

it('sounds once for each click of the user, with the cue of its own if it has one', async () => {
  const heard: (string | null)[] = [];
  const stopHearing = uiSound.subscribe(() => heard.push(uiSound.getActivity().name));
  drawPage(
    <>
      <button type="button">저장</button>
      <button type="button" onClick={() => uiSound.play('success')}>
        끝내기
      </button>
      <button type="button" data-sfx="no-such-cue">
        없는 소리
      </button>
      <p>글</p>
      <button type="button" role="switch" aria-checked onClick={uiSound.toggle}>
        효과음
      </button>
    </>,
  );
  for (const name of ['저장', '끝내기', '없는 소리', '글', '효과음', '저장']) {
    await userEvent.click(page.getByText(name, { exact: true }));
    await new Promise((resolve) => setTimeout(resolve, 20));
  }
  stopHearing();
  // The last entry is the switch, which tells that it went off, but makes no sound.
  expect(heard).toEqual(['press', 'success', 'success']);
});
