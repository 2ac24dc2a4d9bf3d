import { afterEach, expect, it } from 'vitest';
import { userEvent } from 'vitest/browser';

import { createDiagramEngine } from './diagram-engine';
import { makeParseError } from './positions';
import type { TypeModule } from './type-module';

/** As wide as its text says, or as narrow as it is asked to be when the text says "adapts". */
const bar: TypeModule<{ text: string }> = {
  type: 'kanban',
  parse(text) {
    if (text.includes('bad'))
      throw makeParseError('kanban', text, text.indexOf('bad'), 'Expecting better');
    return { text };
  },
  render({ text }, _config, { maxWidth = Infinity, fontFamily }) {
    const natural = Number(/\d+/.exec(text)?.[0]);
    const width = text.includes('adapts') ? Math.min(natural, Math.max(50, maxWidth)) : natural;
    if (text.includes('breaks') && maxWidth > 1 && maxWidth < 150) throw new Error('Too narrow.');
    const svg =
      `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="20" viewBox="0 0 ${width} 20"` +
      ` style="max-width:100%" data-font="${fontFamily}"><text y="15">x</text></svg>`;
    return { svg, width, height: 20, links: [] };
  },
};

const { mount, mountAsync, register } = createDiagramEngine(new Map());
register(bar);

const page: HTMLElement[] = [];

function place(width: number): HTMLElement {
  const element = document.createElement('div');
  element.style.cssText = `width:${width}px;padding:0 5px;font-family:serif`;
  document.body.append(element);
  page.push(element);
  return element;
}

afterEach(() => {
  for (const element of page.splice(0)) element.remove();
});

const frames = async () => {
  for (let count = 0; count < 3; count++) await new Promise(requestAnimationFrame);
};
const drawnWidth = (element: Element) => element.querySelector('svg')?.getAttribute('width');

it('fits the drawing to the element, and again when that gets another size', async () => {
  const element = place(200);
  const widths: number[] = [];
  mount(element, 'kanban adapts 300', { zoom: false, onRender: ({ width }) => widths.push(width) });
  await frames();
  element.style.width = '120px';
  await frames();
  element.style.width = '400px';
  await frames();
  element.style.width = '500px';
  await frames();
  expect(widths).toEqual([200, 120, 300]);
});

it('keeps a natural drawing whose type can’t adapt, and draws what was hidden when it shows', async () => {
  const element = place(200);
  let drawings = 0;
  const controller = mount(element, 'kanban 300', { zoom: false, onRender: () => drawings++ });
  element.style.width = '100px';
  await frames();
  expect([drawings, drawnWidth(element)]).toEqual([1, '300']);

  element.style.display = 'none';
  controller.update('kanban adapts 250');
  await frames();
  expect(drawings).toBe(1);
  element.style.display = '';
  await frames();
  expect([drawings, drawnWidth(element)]).toEqual([2, '100']);
});

it('scales a drawing down no further than its host wants', () => {
  const shown = ['', '0.5', '0.9'].map((least) => {
    const element = place(100);
    element.style.setProperty('--dravik-least-scale', least);
    mount(element, 'kanban 300', { zoom: false });
    return element.querySelector('svg')?.getBoundingClientRect().width;
  });
  expect(shown).toEqual([100, 150, 270]);
});

it('shows a failure in place of the drawing, or in one line over it', () => {
  const element = place(200);
  const errors: unknown[] = [];
  const controller = mount(element, 'kanban\nbad', {
    zoom: false,
    onError: (error) => errors.push(error),
  });
  const message = 'Parse error on line 2:\nbad\n^\nExpecting better';
  expect(element.textContent).toBe(message);

  controller.update('kanban 100');
  expect(element.children).toHaveLength(1);
  controller.update('kanban\nbad');
  const drawing = element.querySelector('svg');
  expect(drawing?.style.opacity).toBe('0.4');
  expect(element.lastElementChild?.textContent).toBe('Parse error on line 2: Expecting better');
  expect(errors).toEqual([expect.objectContaining({ message }), controller.error]);

  controller.update('kanban 100');
  expect([element.children.length, controller.error]).toEqual([1, undefined]);
});

it('puts the drawing back after a host showed a failure of its own', async () => {
  const element = place(200);
  mount(element, 'kanban adapts breaks 300', {
    zoom: false,
    onError: () => (element.textContent = 'sorry'),
  });
  element.style.width = '100px';
  await frames();
  expect(element.textContent).toBe('sorry');
  element.style.width = '200px';
  await frames();
  expect([drawnWidth(element), element.textContent]).toEqual(['200', 'x']);
});

it('draws in the fonts of the page, also after a failure', () => {
  const element = place(200);
  const controller = mount(element, 'bad', { zoom: false });
  controller.update('kanban 100');
  expect(element.querySelector('svg')?.dataset.font).toBe('serif');
  element.style.setProperty('--dravik-font', 'Georgia');
  controller.refresh();
  expect(element.querySelector('svg')?.dataset.font).toBe('Georgia');
});

it('ends the controller before it, and passes on what fails after the drawing', async () => {
  const element = place(200);
  let first = 0;
  mount(element, 'kanban adapts 300', { zoom: false, onRender: () => first++ });
  await mountAsync(element, 'kanban adapts 300', { zoom: false });
  element.style.width = '100px';
  await frames();
  expect([first, drawnWidth(element)]).toEqual([1, '100']);
  const fails = () => {
    throw new Error('host');
  };
  await expect(mountAsync(element, 'kanban 10', { onRender: fails })).rejects.toThrow('host');
});

it('zooms a drawing that is shown scaled down, and only that', async () => {
  const element = place(300);
  const { zoom } = mount(element, 'kanban 600');
  const svg = element.querySelector('svg');
  expect([zoom?.fit, zoom?.scale, element.querySelectorAll('button').length]).toEqual([
    0.5, 0.5, 3,
  ]);

  const wheel = (ctrlKey: boolean) =>
    new WheelEvent('wheel', { deltaY: -100, ctrlKey, bubbles: true, cancelable: true });
  expect(svg?.dispatchEvent(wheel(false))).toBe(true);
  expect(svg?.dispatchEvent(wheel(true))).toBe(false);
  expect(zoom?.scale).toBeCloseTo(0.5 * 2 ** 0.48);

  zoom?.zoomTo(2);
  const key = (name: string) =>
    svg?.dispatchEvent(
      new KeyboardEvent('keydown', { key: name, bubbles: true, cancelable: true }),
    );
  for (let press = 0; press < 30; press++) key('ArrowRight');
  const [x = 0, , width = 0] = svg?.getAttribute('viewBox')?.split(' ').map(Number) ?? [];
  expect(x + width).toBeCloseTo(600);
  key('Escape');
  expect([zoom?.scale, svg?.getAttribute('viewBox')]).toEqual([0.5, '0 0 600 20']);
  zoom?.zoomTo(0.5004);
  expect(zoom?.scale).toBe(0.5);
  zoom?.zoomTo(99);
  expect(zoom?.scale).toBe(3);

  element.style.width = '700px';
  await frames();
  expect(element.querySelector<HTMLElement>('.dravik-zoom')?.style.display).toBe('none');
});

it('tells a click on a zoomed drawing from the end of a drag', async () => {
  const element = place(300);
  const { zoom } = mount(element, 'kanban 600');
  zoom?.zoomTo(1, 0, 0);
  const label = element.querySelector('text');
  if (!label) throw new Error('There is no drawing.');
  const clicked: (EventTarget | null)[] = [];
  element.addEventListener('click', ({ target }) => clicked.push(target));

  await userEvent.click(label);
  expect(clicked).toEqual([label]);
  await userEvent.dragAndDrop(element, element, {
    sourcePosition: { x: 200, y: 10 },
    targetPosition: { x: 150, y: 10 },
  });
  expect(element.querySelector('svg')?.getAttribute('viewBox')).toMatch(/^50\b/);
  expect(clicked).toHaveLength(1);
});
