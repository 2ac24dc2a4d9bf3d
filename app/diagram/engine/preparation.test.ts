import { describe, expect, it } from 'vitest';

import { decodeEntities } from './entities';
import { makeSourceFinder, parserBody, preprocessSource } from './preparation';
import { timeGrowth } from './test-time-growth';

/** Configuration as JSON text, maps as objects. */
const json = (value: unknown) =>
  JSON.stringify(value, (_, entry: unknown) =>
    entry instanceof Map ? Object.fromEntries(entry) : entry,
  );

describe('preprocessSource', () => {
  it.each([
    ['---\ntitle: 2024\nconfig:\n  a: 1\n---\n\npie', 'pie', '2024', '{"a":1}'],
    ['  ---\n  title: x\n---\n  ---\ninfo', 'info', 'x', '{}'],
    ['---\ntitle: 0\n---\r\ninfo', 'info', undefined, '{}'],
    ['---\n---\ninfo', '---\n---\ninfo', undefined, '{}'],
    ['---\n\n---\ninfo', 'info', undefined, '{}'],
    ['---\ntitle: a\n---', '---\ntitle: a\n---', undefined, '{}'],
    [
      '---\ndisplayMode: compact\nconfig: {gantt: {displayMode: x, b: 1}}\n---\ngantt',
      'gantt',
      undefined,
      '{"gantt":{"displayMode":"compact","b":1}}',
    ],
    [
      "%%{init: {'theme':'dark', 'a': {'b': 1}}}%%\n%%{ initialize : {'a': {'c': 2}} }%%%%{wrap}%%pie",
      'pie',
      undefined,
      '{"theme":"dark","a":{"b":1,"c":2},"wrap":true}',
    ],
    ['%%{init: {broken}}%%pie', 'pie', undefined, '{}'],
    ['%%{INIT: {"a":1}}%%%%{other}%%pie', 'pie', undefined, '{}'],
    ["%%{init: {'a':1}\npie", '', undefined, '{}'],
    ['%% a\n\n  %%b\npie %% c\n%%\n\n\n%% d\n%%{ }', 'pie %% c\n%%\n%%{ }', undefined, '{}'],
  ])('%j', (source, text, title, config) => {
    const prepared = preprocessSource(source);
    expect([prepared.text, prepared.title, json(prepared.config)]).toEqual([text, title, config]);
  });

  it('keeps special keys out of the configuration', () => {
    const { config } = preprocessSource(
      '---\nconfig: {__proto__: {a: 1}}\n---\n%%{init: {"constructor": {"b": 1}, "__proto__": {"c": 1}}}%%',
    );
    expect(json(config)).toBe('{}');
  });

  it.each<[string, (count: number) => string]>([
    ['line breaks in a comment', (count) => `%%${'\n'.repeat(count)}`],
    ['fences that are none', (count) => `---\n${'---x\n'.repeat(count)}`],
    ['front matter without an end', (count) => `---${'\n'.repeat(count)}`],
    ['opened tags', (count) => '<a'.repeat(count)],
    ['opened directives', (count) => '%%{ '.repeat(count)],
    ['styles', (count) => `style${' style:#'.repeat(count)}`],
    ['blanks', (count) => `pie${' '.repeat(count)}x`],
  ])('takes only as much longer as there are more %s', (_case, sourceOf) => {
    const prepare = (count: number) => parserBody(preprocessSource(sourceOf(count)), false);
    expect(timeGrowth(10_000, prepare)).toBeLessThan(10);
  });
});

describe('parserBody', () => {
  it.each([
    ['style A fill:#f9f,stroke:#333;', 'style A fill:#f9f,stroke:#333'],
    ['classDef a fill:#f9f;\nB', 'classDef a fill:#f9f\nB'],
    ['style A fill: #333;', 'style A fill: ō'],
    ['linkStyle 0 stroke:#333;', 'linkStyle 0 stroke:ō'],
    ['A["#quot;a#quot; #9829;"]', 'A[""a" ♥"]'],
    ['A["<span class="x" id="y">"]', `A["<span class='x' id='y'>"]`],
    ['subgraph 서버 \t\n  A b\u3000\n \nend ', 'subgraph 서버\n  A b\n\nend'],
  ])('%s', (source, decoded) => {
    expect(decodeEntities(parserBody(preprocessSource(source), false))).toBe(`${decoded}\n`);
  });
});

describe('makeSourceFinder', () => {
  const source =
    '---\r\ntitle: a\r\n---\r\n%%{wrap}%%\r\n%% note\r\npie \t\r\nstyle A fill:#f9f; \r\n%% more\r\n#quot;A# <b c="d">!\r\n\r\n';

  it.each([false, true])('finds every visible character (comments kept: %s)', (keepComments) => {
    const body = parserBody(preprocessSource(source), keepComments);
    const find = makeSourceFinder(source, keepComments);
    for (const mark of ['pie', 'style', '#f9f', 'A# ', '!']) {
      const [shown, offset] = find(body.indexOf(mark));
      expect(shown.slice(offset, offset + mark.length)).toBe(mark);
    }
    const [shown, offset] = find(body.indexOf('quot') - 1);
    expect(shown.slice(offset, offset + 5)).toBe('quot;');
  });
});
