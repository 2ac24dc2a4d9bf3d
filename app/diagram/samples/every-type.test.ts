import { describe, expect, it } from 'vitest';

import { diagramEngine } from '../engine/diagram-engine';
import { typeTable } from '../engine/type-table';
import { scrollDiagrams } from './scroll-diagrams';
import { smallSources } from './small-sources';

const readyTypes = typeTable.filter(({ load }) => load).map(({ type }) => type);

const widths = [undefined, 1, 120, 320, 800];

async function draw(source: string): Promise<readonly string[]> {
  const type = diagramEngine.detectType(source);
  await diagramEngine.load(type);
  return widths.map((maxWidth) => diagramEngine.render(source, { maxWidth, now: 0 }).svg);
}

const openingTag = /^<[\w:]+((?: [\w:-]+="[^"]*")*)\/?>$/;

/** What a reader of XML, or of numbers, would stumble over. */
function faultsIn(svg: string): readonly string[] {
  const faults = [
    ...(svg.match(/NaN|undefined|Infinity|(?: width| height| r\w?)="-[^"]*"/g) ?? []),
  ];
  const open: string[] = [];
  for (const part of svg.split(/(<[^<>]*>)/)) {
    if (part.startsWith('</')) {
      if (open.pop() !== part.slice(2, -1)) faults.push(part);
    } else if (part.startsWith('<') && part.endsWith('>')) {
      const attributes = openingTag.exec(part)?.[1];
      const names = attributes?.match(/[\w:-]+(?==")/g) ?? [];
      if (attributes === undefined || new Set(names).size < names.length) faults.push(part);
      if (!part.endsWith('/>')) open.push(/[\w:]+/.exec(part)?.[0] ?? '');
    } else if (/[<>]/.test(part)) faults.push(part);
    if (/&(?!(?:amp|lt|gt|quot|#\d+);)/.test(part)) faults.push(part);
  }
  return [...faults, ...open];
}

describe.each(readyTypes)('%s', (type) => {
  const small = smallSources.get(type);

  it('has a small source, and a scroll of diagrams as people write them', () => {
    expect(small).toBeDefined();
    expect(scrollDiagrams(type)).not.toEqual([]);
  });

  it('draws sound SVG at every width, and the same again', async () => {
    const source = small?.('고객') ?? '';
    const drawings = await draw(source);
    expect(drawings.flatMap(faultsIn)).toEqual([]);
    expect(drawings[0]).toContain('고객');
    expect(await draw(source)).toEqual(drawings);
    expect(await draw(source.replace(/$/gm, ' '))).toEqual(drawings);
  });

  it('takes a label for text', async () => {
    const drawings = await draw(small?.('<img src=x onerror=a()>') ?? '');
    expect(drawings.flatMap(faultsIn)).toEqual([]);
    expect(drawings.join('')).not.toMatch(/<img|onerror="/);
  });

  it('draws the diagrams of its scroll', async () => {
    for (const source of scrollDiagrams(type)) {
      expect(diagramEngine.detectType(source)).toBe(type);
      expect((await draw(source)).flatMap(faultsIn), source).toEqual([]);
    }
  });
});
