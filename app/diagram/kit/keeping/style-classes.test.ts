import { expect, it } from 'vitest';

import {
  classDeclarations,
  defineStyleClasses,
  StyleCopies,
  type StyleClass,
} from './style-classes';

const newCopies = () => new StyleCopies('flowchart', 'Flowchart');

it('gathers what classes declare', () => {
  const classes = new Map<string, StyleClass>();
  const copies = newCopies();
  defineStyleClasses(classes, ['a', '__proto__'], ['fill:red', 'color:blue'], copies);
  defineStyleClasses(classes, ['a'], ['stroke:red'], copies);
  expect(classDeclarations(classes, ['none', '__proto__', 'a'], copies)).toEqual([
    'fill:red',
    'color:blue',
    'color:blue',
    'fill:red',
    'color:blue',
    'stroke:red',
    'color:blue',
  ]);
});

it('refuses to copy declarations without end', () => {
  const names = Array.from({ length: 12_000 }, (_, index) => `n${index}`);
  const declarations = names.map(() => 'x:y');
  const define = () => defineStyleClasses(new Map(), names, declarations, newCopies());
  expect(define).toThrow('Flowchart applies too many style declarations.');
  expect(define).toThrow(expect.objectContaining({ code: 'limit', type: 'flowchart' }));
});
