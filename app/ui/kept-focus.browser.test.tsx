import { useState } from 'react';
import { afterEach, expect, it } from 'vitest';
import { userEvent } from 'vitest/browser';

import { clearPage, drawPage } from '../styles/test-page';
import { useKeptFocus } from './kept-focus';

/** Rows that go when they are pressed. The last one brings a field that Enter closes. */
function Rows() {
  const [rows, setRows] = useState(['하나', '둘', '셋']);
  const [hasField, setHasField] = useState(false);
  return (
    <ul ref={useKeptFocus<HTMLUListElement>('button')}>
      {rows.map((row) => (
        <li key={row}>
          <input aria-label={row} />
          <button onClick={() => setRows(rows.filter((other) => other !== row))}>{row}</button>
        </li>
      ))}
      <li ref={useKeptFocus<HTMLLIElement>()} tabIndex={-1} aria-label="끝">
        {!hasField && <button onClick={() => setHasField(true)}>적기</button>}
        {hasField && <input autoFocus onKeyDown={() => setHasField(false)} />}
      </li>
    </ul>
  );
}

afterEach(clearPage);

const focused = () =>
  document.activeElement?.getAttribute('aria-label') ?? document.activeElement?.textContent;

it('passes the focus on to what is nearest to the gap', async () => {
  drawPage(<Rows />);
  const press = async (name: string) => {
    const buttons = [...document.querySelectorAll('button')];
    buttons.find(({ textContent }) => textContent === name)?.focus();
    await userEvent.keyboard('{Enter}');
    return focused();
  };
  expect(await press('하나')).toBe('둘');
  expect(await press('셋')).toBe('적기');
  // What takes the focus by itself comes first; the inner place counts before the outer one.
  expect(await press('적기')).toBe('');
  await userEvent.keyboard('a');
  expect(focused()).toBe('끝');
  expect(await press('둘')).toBe('적기');
});

it('waits for an heir, and calls nobody back who left', async () => {
  const Late = ({ shown }: { readonly shown: string }) => (
    <>
      <div ref={useKeptFocus<HTMLDivElement>('button')}>
        {shown === '' ? <p>불러오는 중…</p> : <button key={shown}>{shown}</button>}
      </div>
      <input aria-label="다른 곳" />
    </>
  );
  drawPage(<Late shown="열기" />);
  document.querySelector('button')?.focus();
  drawPage(<Late shown="" />);
  await expect.poll(() => document.activeElement).toBe(document.body);
  drawPage(<Late shown="볼트" />);
  await expect.poll(focused).toBe('볼트');
  document.querySelector('button')?.blur();
  await Promise.resolve();
  drawPage(<Late shown="다른 볼트" />);
  await Promise.resolve();
  expect(document.activeElement).toBe(document.body);
  document.querySelector('button')?.focus();
  document.querySelector('input')?.focus();
  drawPage(<Late shown="볼트" />);
  await Promise.resolve();
  expect(focused()).toBe('다른 곳');
});
