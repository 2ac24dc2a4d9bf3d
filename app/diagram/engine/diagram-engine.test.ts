import { describe, expect, it } from 'vitest';

import { configSection } from './config';
import { createDiagramEngine } from './diagram-engine';
import { DravikError } from './dravik-error';
import { entityPlaceholder } from './entities';
import { makeParseError } from './positions';
import { iconMarkup, mathEnabled, renderMath } from './render-hooks';
import type { ParseOptions, RenderOptions, TypeModule } from './type-module';

/** Echoes what it was given; "bad" in its text is an error, "deep" never returns. */
const echo: TypeModule<{ text: string; title: string | undefined }> = {
  type: 'kanban',
  parse(text, _config, title) {
    const bad = text.indexOf('bad');
    if (bad >= 0) throw makeParseError('kanban', text, bad, "Expecting 'good'");
    if (text.includes('deep')) return echo.parse(text, new Map(), title, 0, { maxEdges: 0 });
    return { text, title };
  },
  render(model, config, options) {
    const section = configSection(config, 'kanban');
    const seen = {
      title: model.title,
      ...Object.fromEntries(section),
      responsive: options.responsive,
      icon: iconMarkup(`x${entityPlaceholder('35')}`) || undefined,
      math: mathEnabled() ? renderMath('y', 1) : undefined,
    };
    const svg = JSON.stringify(seen);
    const [, id = ''] = model.text.split(' ');
    return { svg, width: 1, height: 1, links: [{ id, href: '/', internal: false }] };
  },
};

const engine = createDiagramEngine(new Map());
engine.register(echo, { ...echo, type: 'block', math: true });

const failure = (step: () => unknown) => {
  try {
    step();
  } catch (error) {
    return error;
  }
  throw new Error('It did not fail.');
};

const drawn = (input: string | object, options?: RenderOptions & ParseOptions): unknown =>
  JSON.parse(engine.render(input, options).svg);

describe('render', () => {
  it('draws with the source’s settings over the host’s, section by section', () => {
    const config = { kanban: { a: 1 }, other: 1 };
    const source = '---\ntitle: T\nconfig: {kanban: {b: 2}}\n---\nkanban #quot; .';
    expect(drawn(source, { config })).toEqual({ title: 'T', responsive: true, b: 2 });
    expect(drawn('kanban', { config })).toEqual({ responsive: true, a: 1 });
    expect(engine.render(source)).toMatchObject({
      type: 'kanban',
      mermaidType: 'kanban',
      links: [{ id: '"', href: '/', internal: false }],
    });
  });

  it('draws a parsed model again with the configuration of its parse', () => {
    const config = { kanban: { useMaxWidth: false } };
    const model = engine.parse('kanban', { config });
    expect(model).toHaveProperty('mermaidType', 'kanban');
    const again = { config: { kanban: { a: 2 } } };
    expect(drawn(model, again)).toEqual({ responsive: false, useMaxWidth: false });
    expect(drawn(model, { responsive: true })).toMatchObject({ responsive: true });
    expect(() => engine.render({})).toThrow(TypeError);
  });

  it('lends the host’s hooks to the types that may use them', () => {
    const formula = { svg: 'M', width: 1, height: 1 };
    const hooks = { math: () => formula, icons: (name: string) => `<${name}>` };
    expect(drawn('kanban', hooks)).toEqual({ responsive: true, icon: '<x#>' });
    expect(drawn('block', hooks)).toEqual({ responsive: true, icon: '<x#>', math: formula });
    expect([iconMarkup('x'), mathEnabled()]).toEqual(['', false]);
  });
});

describe('failures', () => {
  it.each([
    ['x'.repeat(50_001), 'limit', 'Diagram source is longer than the limit of 50000 characters.'],
    ['kanbans\n%% a', 'limit', 'Diagram output is longer than the limit of 3 characters.'],
    ['kanban deep', 'limit', 'Diagram is nested too deeply.'],
    ['Gantt', 'unsupported-diagram', 'No diagram type detected for the given text.'],
    ['wardley-beta', 'unsupported-diagram', 'Diagram type "wardley" is not supported yet.'],
    ['---\na: [\n---\nkanban', 'syntax', 'Front matter is not valid YAML. YAML: unexpected end'],
  ])('%.20s', (source, code, message) => {
    const error = failure(() => engine.render(source, { outputLimit: 3 }));
    expect(error).toBeInstanceOf(DravikError);
    expect(error).toMatchObject({ code, message: expect.stringContaining(message) });
  });

  it('point at the place in the source as the user wrote it', () => {
    const error = failure(() =>
      engine.parse('---\r\ntitle: a\r\n---\r\n\r\nkanban\r\n%% note\r\n"#quot;" bad'),
    );
    const snippet = '"#quot;" bad\n---------^';
    expect(error).toMatchObject({
      message: `Parse error on line 7:\n${snippet}\nExpecting 'good'`,
      type: 'kanban',
      mermaidType: 'kanban',
      line: 7,
      column: 10,
      snippet,
    });
  });

  it('at the end of the input point behind the last visible character', () => {
    const atEnd = failure(() => {
      throw makeParseError('x', 'ab\ncd  \n\n', 8, 'more');
    });
    expect(atEnd).toMatchObject({ line: 2, column: 3 });
  });
});

it('names the type of a source', () => {
  expect(engine.detectType('%% flowchart\nsequenceDiagram')).toBe('sequence');
  expect(engine.detectType('%%{wrap}%%')).toBeNull();
});

it('loads each type once, and again after a failure', async () => {
  let loads = 0;
  const { load, registered } = createDiagramEngine(
    new Map([
      [
        'kanban',
        () =>
          ++loads === 1
            ? Promise.reject(new Error('offline'))
            : Promise.resolve({ typeModule: echo }),
      ],
    ]),
  );
  expect(await Promise.all([load(null), load('pie')])).toEqual([false, false]);
  await expect(load('kanban')).rejects.toThrow('offline');
  const second = load('kanban');
  expect(load('kanban')).toBe(second);
  expect([registered('kanban'), await second, registered('kanban'), loads]).toEqual([
    false,
    true,
    true,
    2,
  ]);
});
