/** Writes generic types with angle brackets: "List~int~" as "List<int>". */
export function expandGenerics(text: string): string {
  if (!text.includes('~')) return text;
  const parts = text.split(',');
  const expanded: string[] = [];
  for (let index = 0; index < parts.length; index++) {
    const part = parts[index] ?? '';
    const next = parts[index + 1] ?? '';
    // "Map~K,V~" is one type.
    const goesOn = tildesOf(part).length === 1 && tildesOf(next).length === 1;
    expanded.push(pairTildes(goesOn ? `${part},${next}` : part));
    if (goesOn) index++;
  }
  return expanded.join(',');
}

const tildesOf = (text: string) => Array.from(text.matchAll(/~/g), ({ index }) => index);

/** Makes brackets of the tildes, the outermost two first; one without a partner stays. */
function pairTildes(text: string): string {
  const tildes = tildesOf(text);
  if (tildes.length < 2) return text;
  if (tildes.length % 2 === 1 && tildes[0] === 0) tildes.shift();
  const characters = text.split('');
  const pairs = Math.floor(tildes.length / 2);
  for (const [order, at] of tildes.entries()) {
    if (order < pairs) characters[at] = '<';
    else if (order >= tildes.length - pairs) characters[at] = '>';
  }
  return characters.join('');
}
