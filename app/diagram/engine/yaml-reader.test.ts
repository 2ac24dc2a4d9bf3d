import { describe, expect, it } from 'vitest';

import { readYaml } from './yaml-reader';

/** Maps as plain entries, so that expectations read like the source. */
const plain = (value: unknown): unknown => {
  if (value instanceof Map) {
    return Object.fromEntries(Array.from(value, ([key, entry]) => [key, plain(entry)]));
  }
  return Array.isArray(value) ? value.map(plain) : value;
};

describe('readYaml', () => {
  it.each([
    ['', null],
    ['# nothing\n\n', null],
    [
      'title: 그림\nconfig:\n  theme: dark\n  flowchart:\n    curve: linear',
      { title: '그림', config: { theme: 'dark', flowchart: { curve: 'linear' } } },
    ],
    ['a:\n- 1\n- 2\nb: 3', { a: [1, 2], b: 3 }],
    [
      '- name: a\n  size: 2\n-\n  - x\n- # none\n- "y" # note',
      [{ name: 'a', size: 2 }, ['x'], null, 'y'],
    ],
    ['1.50: a\n0x10: b\n~: c\n"1.50": d', { '1.5': 'a', '16': 'b', null: 'c', '1.50': 'd' }],
    ['url: http://a.b:80/#c # note', { url: 'http://a.b:80/#c' }],
    ['a: one\n  two # note\n\n  three\nb: 1', { a: 'one two\nthree', b: 1 }],
    [
      'a: {b: [1, 2],\n  c: "x\n   y",\n  d: }\ne: 1',
      { a: { b: [1, 2], c: 'x y', d: null }, e: 1 },
    ],
    ["{a: 1, 'it''s': [x, {b: null}], c} # note", { a: 1, "it's": ['x', { b: null }], c: null }],
    ['a: |\n  x\n    y\n\n  z\n\nb: 1', { a: 'x\n  y\n\nz\n', b: 1 }],
    ['a: |-\n  x\n\nb: |+\n  y\n\n\nc: |2\n    z', { a: 'x', b: 'y\n\n\n', c: '  z\n' }],
    ['a: >\n  one\n  two\n\n  three\n   four\n  five', { a: 'one two\nthree\n four\nfive\n' }],
    ['a: "\\u00e9 \\x41 \\U0001F600 \\"\\\\\\n"', { a: 'é A 😀 "\\\n' }],
    ['a: "one \\\n   two\\\\\n   three"', { a: 'one two\\ three' }],
    ['a: 1\n---\nb: 2\n...\nc: 3 4: [', { a: 1, b: 2 }],
  ])('reads %j', (text, value) => {
    expect(plain(readYaml(text))).toEqual(value);
  });

  it.each([
    ['0x1F', 31],
    ['0o17', 15],
    ['-0b101', -5],
    ['007', 7],
    ['1e3', 1000],
    ['+.5', 0.5],
    ['-.inf', -Infinity],
    ['.NaN', NaN],
    ['1_000', '1_000'],
    ['yes', 'yes'],
    ['"true"', 'true'],
    ['&a b', '&a b'],
  ])('takes %s for %s', (text, value) => {
    expect(readYaml(text)).toBe(value);
  });

  it.each([
    ['a:\n\tb: 1', 'tabs are not allowed for indentation'],
    ['['.repeat(66), 'nesting is too deep'],
    [`${'['.repeat(65)}1${']'.repeat(65)}`, 'nesting is too deep'],
    ['a: {b: 1\nc: 2', 'unexpected end of the stream within a flow collection'],
    ['a: "b', 'unexpected end of the stream within a double quoted scalar'],
    ["a: 'b", 'unexpected end of the stream within a single quoted scalar'],
    ['[1 , "a" 2]', 'missed comma between flow collection entries'],
    ['[1,,2]', "expected the node content, but found ','"],
    ['a: "\\q"', 'unknown escape sequence'],
    ['a: "\\U00110000"', 'unknown escape sequence'],
    ['{a: 1} b', 'unexpected content after a value'],
    ['a:\n  b: [1]\n    c: 2', 'bad indentation of a mapping entry'],
    ['a: 1\nb', 'can not read a block mapping entry'],
    ['- a\nb: 1', 'end of the stream or a document separator is expected'],
  ])('%j: %s', (text, message) => {
    expect(() => readYaml(text)).toThrow(`YAML: ${message}`);
  });

  it('keeps special names as ordinary keys, and stays fast on an unfinished collection', () => {
    const value = readYaml('__proto__: 1\nconstructor: {toString: 2}');
    expect(value).toEqual(
      new Map<string, unknown>([
        ['__proto__', 1],
        ['constructor', new Map([['toString', 2]])],
      ]),
    );
    expect(() => readYaml(`a: [\n${'b,\n'.repeat(100_000)}`)).toThrow('flow collection');
    expect(readYaml('['.repeat(65) + ']'.repeat(65))).toBeInstanceOf(Array);
  });
});
