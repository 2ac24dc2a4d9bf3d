import { expect, it } from 'vitest';

import { createDiagramEngine } from '../../engine/diagram-engine';
import { fallbackMeasurer } from '../../engine/measuring';
import type { RenderOptions } from '../../engine/type-module';
import { typeModule } from '.';
import type { Expression } from './notations/expression';
import { parseRailroad } from './parser';

const engine = createDiagramEngine(new Map());
engine.register(typeModule);

const draw = (source: string, options?: RenderOptions) =>
  engine.render(source, { measurer: fallbackMeasurer, ...options });

/** An expression in few letters: (a b) follow each other, (a | b) are alternatives, a{0,1} is optional. */
function told(expression: Expression): string {
  switch (expression.type) {
    case 'terminal':
      return `'${expression.value}'`;
    case 'nonterminal':
      return expression.name;
    case 'special':
      return `?${expression.text}?`;
    case 'optional':
      return `${told(expression.element)}{0,1}`;
    case 'repetition':
      return `${told(expression.element)}{${expression.min},${expression.max}}`;
    case 'sequence':
      return `(${expression.elements.map(told).join(' ')})`;
    case 'choice':
      return `(${expression.alternatives.map(told).join(' | ')})`;
  }
}

const ruleIn = (notation: string, rule: string) => {
  const { rules } = parseRailroad(`railroad-${notation}beta\n${rule}\n`, undefined);
  return rules.map(({ definition }) => told(definition)).join();
};

it.each([
  ['', 'a = sequence(terminal("\\n\\""), special("c"));', "('\n\"' ?c?)"],
  ['', 'a = choice(sequence(nonterminal("b")), optional(terminal("c")));', "(b | 'c'{0,1})"],
  ['', 'a = zeroOrMore(oneOrMore(terminal("b"))); /* c */', "'b'{1,Infinity}{0,Infinity}"],
  ['ebnf-', '가 = "b", c | [ d ] { e };', "(('b' c) | (d{0,1} e{0,Infinity}))"],
  ['ebnf-', 'a ::= b? c+ d? (* ( *) | ? any ?;', '((b{0,1} c{1,Infinity} d{0,1}) | ?any?)'],
  ['ebnf-', 'a = b - (c | d)+ e;', "((b '-' (c | d)){1,Infinity} e)"],
  ['abnf-', 'a = 3b *c 2*( d / "e" ) ;', "(b{3,3} c{0,Infinity} (d | 'e'){2,Infinity})"],
  ['abnf-', 'a = *1b 1*2[ c ] %x41-5A;', "(b{0,1} c{0,1}{1,2} '%x41-5A')"],
  ['peg-', 'a <- !b? "c"* / . # d\n;', "((?!(...)? 'c'{0,Infinity}) | ?.?)"],
  ['peg-', 'a <- &"b" &(c d) !e ;', '(?&"b"? ?&(...)? ?!e?)'],
])('reads railroad-%sbeta: %s', (notation, rule, expression) => {
  expect(ruleIn(notation, rule)).toBe(expression);
});

const trackOf = (source: string, options?: RenderOptions) =>
  /dravik-track" d="([^"]*)"/.exec(draw(source, options).svg)?.[1];
const texts = (svg: string) => Array.from(svg.matchAll(/<text[^>]*>([^<]+)/g), ([, text]) => text);

it('draws a track through the boxes of a rule', () => {
  const { svg, width, height } = draw('railroad-ebnf-beta\na = "b" c;');
  expect(texts(svg)).toEqual(['a', 'b', 'c']);
  expect(trackOf('railroad-ebnf-beta\na = "b" c;')).toBe('M62,53H78M16,53H28M110,53H122');
  expect([width, height]).toEqual([138, 76]);
});

it('leads around what may be left out, and back to what is repeated', () => {
  const loop = 'a10,10 0 0 0 10,10';
  const bypass = 'a10,10 0 0 0 10,-10';
  const track = (rule: string) => trackOf(`railroad-ebnf-beta\na = ${rule};`);
  expect(track('b?')).toContain(bypass);
  expect(track('b+')).toContain(loop);
  expect(track('b*')).toContain(bypass);
  expect(track('b*')).toContain(loop);
  const count = (repeat: string) => texts(draw(`railroad-abnf-beta\na = ${repeat}b;`).svg)[1];
  expect(['3', '2*5', '*3', '2*'].map(count)).toEqual(['3×', '2–5×', '≤3×', '≥2×']);
});

it('breaks long sequences into rows in a narrow place', () => {
  const source = `railroad-ebnf-beta\na = ${'"하나", '.repeat(9)}"끝";`;
  const wide = draw(source);
  const narrow = draw(source, { maxWidth: 300 });
  expect(narrow.width).toBeLessThanOrEqual(300);
  expect(narrow.height).toBeGreaterThan(wide.height);
  expect(draw(source, { maxWidth: wide.width }).svg).toBe(wide.svg);
});

it('shows blanks and line breaks, and only a title when there are no rules', () => {
  const { svg } = draw(
    'railroad-beta\na = choice(terminal("  "), terminal("\\n"), terminal("&#amp;"));',
  );
  expect(texts(svg)).toEqual(['a', '␣␣', String.raw`\n`, '&amp;&amp;']);
  expect(draw('railroad-beta')).toMatchObject({ width: 16, height: 16 });
  expect(draw("---\ntitle: b\n---\nrailroad-peg-beta\ntitle 'a'").svg).toContain('>a<');
});

it('reads and draws rules however deep they are nested', () => {
  const depth = 9000;
  const source = `railroad-ebnf-beta\na = ${'['.repeat(depth)}b${']'.repeat(depth)};`;
  expect(draw(source).width).toBeGreaterThan(depth * 40);
});

it.each([
  ['Railroad-beta', "Expecting token of type 'railroad-beta' but found `Railroad-beta`."],
  ['railroad-beta\nchoice = terminal("a");', "Expecting token of type 'RR_ID' but found `choice`."],
  ['railroad-beta\na = b;', 'Expecting an expression but found `b`.'],
  [
    'railroad-beta\na = optional(terminal("b"), terminal("c"));',
    "Expecting token of type ')' but found `,`.",
  ],
  ['railroad-ebnf-beta\na = ;', 'Expecting a terminal, a name, or an opening bracket'],
  ['railroad-ebnf-beta\na b;', "Expecting token of type '::=' but found `b`."],
  ['railroad-ebnf-beta\na = (b;', "Expecting token of type ')' but found `;`."],
  ['railroad-ebnf-beta\na = b;\ntitle c', "Expecting token of type 'EBNF_ID' but found `title c`."],
  ['railroad-abnf-beta\na = b; c\nd = e;', "Expecting token of type ';' but found `=`."],
  ['railroad-abnf-beta\na = /', 'Expecting a string, a number, a name, or an opening bracket'],
  ['railroad-peg-beta\na <- b**;', "Expecting token of type ';' but found `*`."],
  ['railroad-peg-beta\na <- )', 'Expecting a literal, a name, a dot, or an opening parenthesis'],
  ['railroad-beta\n/* a', 'Lexical error on line 2. Unrecognized text.'],
])('%j fails', (source, message) => {
  expect(() => draw(source)).toThrow(message);
});
