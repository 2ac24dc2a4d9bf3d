const scrolls = import.meta.glob<string>('./scrolls/*.md', {
  query: '?raw',
  import: 'default',
  eager: true,
});

/** The diagrams of a type as people write them: those of the scroll that is named after it. */
export function scrollDiagrams(type: string): readonly string[] {
  const scroll = scrolls[`./scrolls/${type}.md`] ?? '';
  return Array.from(scroll.matchAll(/^```mermaid\n(.*?)^```$/gms), ([, source = '']) => source);
}
