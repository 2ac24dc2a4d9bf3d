import { expect, it } from 'vitest';

import { createDiagramEngine } from '../../engine/diagram-engine';
import { fallbackMeasurer } from '../../engine/measuring';
import type { RenderOptions } from '../../engine/type-module';
import { typeModule } from '.';

const engine = createDiagramEngine(new Map());
engine.register(typeModule);

const draw = (body: string, options?: RenderOptions) =>
  engine.render(`sequenceDiagram\n${body}`, { measurer: fallbackMeasurer, ...options });

const numbersIn = (texts: readonly string[] = []) => texts.map(Number);

/** Where the path of that class and id runs. */
const pathOf = (svg: string, className: string, id: string) =>
  numbersIn(
    new RegExp(`${className}" data-id="${id}".*? d="(.*?)"`).exec(svg)?.[1]?.match(/-?[\d.]+/g) ??
      [],
  );

const lifeline = (svg: string, id: string) => pathOf(svg, 'dravik-lifeline', id);
const message = (svg: string, index: number) => pathOf(svg, 'dravik-message', `i${index}`);

const place = 'x="(.*?)" y="(.*?)" width="(.*?)" height="(.*?)"';

/** Left, top, width and height of the first box that stands between the two texts. */
const boxIn = (svg: string, before: string, behind = '') =>
  numbersIn(new RegExp(`${before}<rect ${place}${behind}`).exec(svg)?.slice(1));

it('joins arrows to the bars of activations', () => {
  const { svg } = draw('A->>+B: 묻기\nB-->>-A: 답하기');
  const [bX = 0] = lifeline(svg, 'B');
  const [, askY = 0, askEnd = 0] = message(svg, 0);
  const [answerStart, answerY = 0] = message(svg, 2);
  const [left, top = 0, width, height = 0] = boxIn(svg, '', ' class="dravik-activation"');
  expect([left, top, width]).toEqual([bX - 5, askY, 10]);
  expect(top + height).toBe(answerY);
  // The arrowhead takes the last 7.
  expect([askEnd + 7, answerStart]).toEqual([bX - 5, bX - 5]);
});

it('begins a created actor beside its first arrow and ends a destroyed one with a cross', () => {
  const { svg } = draw(
    'participant 고객\ncreate participant 주문\n고객->>+주문: 요청\n주문-->>-고객: 접수\ndestroy 주문\n고객-x주문: 끝',
  );
  const [, headTop = 0, , headHeight = 0] = boxIn(svg, 'data-id="주문">');
  const [, createdY = 0] = message(svg, 0);
  expect(createdY).toBe(headTop + headHeight / 2);
  const [, start, end] = lifeline(svg, '주문');
  const [, lastY = 0] = message(svg, 4);
  expect([start, end]).toEqual([headTop + headHeight, lastY + 16]);
  expect(svg.split('dravik-activation"')).toHaveLength(2);
  expect(svg).toMatch(/<path class="dravik-destroy" data-id="주문"/);
  expect(svg.split('dravik-actor-footer')).toHaveLength(2);
});

it('spreads what a long message needs over all gaps that it spans', () => {
  const places = (text: string) => {
    const { svg } = draw(`actor A\nactor B\nactor C\nA->>C: ${text}`);
    return ['A', 'B', 'C'].map((id) => lifeline(svg, id)[0] ?? 0);
  };
  expect(places('짧게')).toEqual([0, 80, 160]);
  const [first, second = 0, third = 0] = places('가운데를 지나 멀리까지 가는 아주 긴 말');
  expect(first).toBe(0);
  expect(second).toBeGreaterThan(80);
  expect(third).toBeCloseTo(2 * second, 1);
});

it('gives the width that is left over to the gaps whose messages are wrapped', () => {
  const body =
    'participant A\nparticipant B\nparticipant C\nA->>B: 하나 둘 셋 넷 다섯 여섯 일곱 여덟\nB->>C: 응';
  const natural = draw(body);
  const maxWidth = Math.floor(natural.width) - 20;
  const { svg, width } = draw(body, { maxWidth });
  const [a = 0, b = 0, c = 0] = ['A', 'B', 'C'].map((id) => lifeline(svg, id)[0]);
  expect(width).toBeLessThanOrEqual(maxWidth);
  expect(width).toBeGreaterThan(maxWidth - 2);
  expect(b - a).toBeGreaterThan(2 * (c - b));
});

it('numbers messages in steps, and goes on counting unseen', () => {
  const { svg } = draw(
    'A->>B: a\nautonumber 10 0.5\nA->>B: b\nA->>A: c\nautonumber off\nA->>B: d\nautonumber\nA->>B: e',
  );
  const numbers = svg.matchAll(/<g class="dravik-sequence-number">.*?>([\d.]+)<\/text>/g);
  expect(Array.from(numbers, ([, number]) => number)).toEqual(['10', '10.5', '12']);
});

it('frames what lies in a frame, frames included', () => {
  const { svg } = draw(
    'actor A\nactor B\nactor C\nloop 밖\nA->>B: a\nalt 안\nB->>C: b\nelse\nend\nend',
  );
  const frameOf = (kind: string) => {
    const [left = 0, top = 0, width = 0, height = 0] = boxIn(svg, `dravik-frame-${kind}">`);
    return { left, top, right: left + width, bottom: top + height };
  };
  const [outer, inner] = [frameOf('loop'), frameOf('alt')];
  expect(outer.right).toBe(inner.right + 10);
  expect([outer.left < inner.left, outer.top < inner.top, inner.bottom < outer.bottom]).toEqual([
    true,
    true,
    true,
  ]);
});

it('writes on coloured grounds in an ink that reads there', () => {
  const inked = (body: string) =>
    /<g class="[^"]*dravik-message"[^>]*stroke="([^"]*)"/.exec(draw(body).svg)?.[1];
  expect(inked('rect navy\nA->>B: x\nend')).toContain('on-dark');
  expect(inked('box Aqua 팀\nactor A\nactor B\nend\nA->>B: x')).toContain('on-light');
  expect(inked('A->>B: x')).toBeUndefined();
  // An arrow that leaves a coloured box has it as far as the box reaches.
  const leaving = draw('box Aqua 팀\nactor A\nend\nactor B\nA->>B: x').svg;
  expect(leaving).toMatch(
    /class="dravik-stretch" [^>]+on-light[^>]+><path class="dravik-stretch" d="[^"]+"\/>/,
  );
});

it('reads its settings, and passes over impossible ones', () => {
  const widthWith = (settings: string) =>
    engine.render(
      `---\nconfig: {sequence: {${settings}}}\n---\nsequenceDiagram\nactor A\nparticipant B`,
      {
        measurer: fallbackMeasurer,
      },
    );
  const usual = widthWith('actorMargin: 40');
  expect(widthWith('actorMargin: 90').width).toBe(usual.width + 50);
  expect(widthWith('actorMargin: 2500').width).toBe(usual.width);
  expect(widthWith('mirrorActors: false').height).toBeLessThan(usual.height);
  expect(widthWith('hideUnusedParticipants: true')).toMatchObject({ width: 56, height: 42 });
});
