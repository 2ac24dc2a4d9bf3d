import { describe, expect, it } from 'vitest';

import { createDiagramEngine } from '../../engine/diagram-engine';
import { fallbackMeasurer } from '../../engine/measuring';
import { entersGroup } from '../../layout/group-ink';
import { typeModule } from './index';

const engine = createDiagramEngine(new Map());
engine.register(typeModule);

const draw = (source: string) => engine.render(source, { measurer: fallbackMeasurer });

/** The id, the header and the frame of every lane: left, top, width, height. */
const lanesIn = (svg: string) =>
  Array.from(
    svg.matchAll(
      /<g class="dravik-cluster dravik-lane[^>]*" data-id="([^"]*)"><rect([^>]*)\/><rect([^>]*)\/>/g,
    ),
    ([, id = '', frame = '', header = '']) => ({ id, frame: box(frame), header: box(header) }),
  ).toReversed();

const box = (attrs: string) =>
  ['x', 'y', 'width', 'height'].map((name) =>
    Number(new RegExp(` ${name}="([^"]*)"`).exec(attrs)?.[1]),
  );

describe('lanes', () => {
  it('lie above each other in a row’s direction, what is in none of them first', () => {
    const { svg, width } = draw(
      'swimlane-beta LR\nsubgraph 하나\ndirection TB\nA-->B\nend\nsubgraph 둘\nC\nend\nB-->C-->D',
    );
    const lanes = lanesIn(svg);
    expect(lanes.map(({ id }) => id)).toEqual(['__swimlane_default__', '하나', '둘']);
    for (const [place, { frame, header }] of lanes.entries()) {
      const [, top = 0, , height = 0] = lanes[place - 1]?.frame ?? [8, 8, 0, 0];
      expect(frame).toEqual([8, top + height, width - 16, 96]);
      expect(header).toEqual([8, top + height, 40, 96]);
    }
    expect(svg.split('rotate(-90').length - 1).toBe(2);
    expect(svg).toContain('dravik-swimlane');
  });

  it('stand side by side otherwise, and take their fill in the header only', () => {
    const { svg, height } = draw(
      'swimlane-beta\nsubgraph a\nA\nend\nsubgraph b\nB\nend\nA-->B\nstyle a fill:#000',
    );
    const [a, b] = lanesIn(svg);
    expect(a).toMatchObject({ frame: [8, 8, 96, height - 16], header: [8, 8, 96, 40] });
    expect(b).toMatchObject({ frame: [104, 8, 96, height - 16] });
    expect(svg).toContain('fill:#000');
    expect(svg).not.toContain('dravik-casings');
  });

  it('exist without subgraphs, and where these name each other', () => {
    expect(lanesIn(draw('swimlane-beta\nA-->B').svg)).toMatchObject([{ header: [8, 8, 96, 34] }]);
    const circle = 'subgraph a\nb\nx\nend\nsubgraph b\na\ny\nend';
    expect(lanesIn(draw(`swimlane-beta\n${circle}`).svg)).toHaveLength(1);
  });

  it('keep the edges apart that join the same boxes', () => {
    const { svg } = draw('swimlane-beta\nsubgraph a\nA-->B-->A-->B\nend');
    const starts = Array.from(svg.matchAll(/<path d="(M[^A-Z]*)L/g), ([, start]) => start);
    expect(new Set(starts).size).toBe(3);
  });

  it('are crossed around one corner where nothing stands in the way', () => {
    const { svg } = draw('swimlane-beta\nsubgraph a\nA\nend\nsubgraph b\nB\nend\nA-- 글 -->B');
    const path = /<g class="dravik-edge" .*?<path d="([^"]*)"/.exec(svg)?.[1];
    expect(path?.replace(/[^A-Z]/g, '')).toBe('MLCL');
  });

  it.each(['TB', 'LR'])('are crossed beside a group that fills one on the way, %s', (direction) => {
    const { svg } = draw(
      `swimlane-beta ${direction}\nsubgraph a\nA-->B\nend\nsubgraph b\nsubgraph g\nC-->D-->E\nend\nend\n` +
        'subgraph c\nF-->G-->H\nend\nA-->F\nA-->G\nB-->H\nH-->B',
    );
    const frame = /<g class="dravik-cluster" data-id="g"[^>]*><rect([^>]*)\/>/.exec(svg)?.[1] ?? '';
    const [x = NaN, y = NaN, w = NaN, h = NaN] = box(frame);
    const group = { box: [x, y, x + w, y + h], shape: '' } as const;
    const edges = [
      ...svg.matchAll(/<g class="dravik-edge" data-id="([^"]*)".*?<path d="([^"]*)"/g),
    ];
    const entering = edges.filter(([, , d = '']) => entersGroup(d, [], [group]));
    expect(edges).toHaveLength(9);
    expect(entering.map(([, id]) => id)).toEqual(['L_C_D_0', 'L_D_E_0']);
  });
});
