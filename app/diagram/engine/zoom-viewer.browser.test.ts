import { expect, it } from 'vitest';

import { createZoomViewer } from './zoom-viewer';

const drawing =
  '<svg viewBox="0 0 600 200" width="600" height="200" style="max-width:100%;height:auto">' +
  '<text x="600" y="40" text-anchor="end">label</text></svg>';

it('keeps the labels of a drawing clear of the buttons, and leaves it as it was', () => {
  const host = document.createElement('div');
  host.style.width = '300px';
  host.innerHTML = drawing;
  document.body.append(host);
  const svg = host.querySelector('svg');
  const rightEdge = () => svg?.getBoundingClientRect().right;
  const natural = rightEdge();

  const viewer = createZoomViewer(host);
  const buttons = host.querySelector('.dravik-zoom')?.getBoundingClientRect();
  expect(rightEdge()).toBeLessThan(buttons?.left ?? NaN);
  viewer.destroy();
  expect([rightEdge(), host.children.length]).toEqual([natural, 1]);
  host.remove();
});

it('keeps the focus among its buttons when the pressed one has no more to do', () => {
  const host = document.createElement('div');
  host.style.width = '300px';
  host.innerHTML = drawing;
  document.body.append(host);
  const viewer = createZoomViewer(host);
  const [larger, smaller, reset] = host.querySelectorAll('button');
  for (const last of [smaller, reset]) {
    larger?.focus();
    larger?.click();
    last?.focus();
    last?.click();
    expect(document.activeElement).toBe(larger);
  }
  viewer.destroy();
  host.remove();
});
