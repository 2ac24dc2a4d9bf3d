import { toDayKey } from '~/grammar/days';
import { parseFrontMatter, setFrontMatterKey } from '~/grammar/front-matter';

import { archiveName, servantArchiveFolder } from '../people/servant-folder';
import { poemKind, type Poem, type PoemKind } from './poems';

/** A poem as a scroll of the vault: where it lies, and what the file holds. */

export const kindFolders: Readonly<Record<PoemKind, string>> = {
  poem: 'Poem',
  aphorism: 'Aphorism',
};

const titleOf = ({ title }: Poem) => title.trim() || '무제';

/** Where the poem goes, as long as nothing else lies there. */
export const archivePath = (poem: Poem): string =>
  `${servantArchiveFolder(poem.name)}/${kindFolders[poemKind(poem)]}/${toDayKey(poem.at)} ${archiveName(poem.title) || '무제'}.md`;

export const poemMarkdown = (poem: Poem): string =>
  [
    '---',
    `servant: ${JSON.stringify(poem.name)}`,
    `date: ${toDayKey(poem.at)}`,
    ...(poem.seed === undefined ? [] : [`seed: ${JSON.stringify(poem.seed)}`]),
    ...(poem.revised === undefined ? [] : [`revised: ${poem.revised}`]),
    '---',
    '',
    `# ${titleOf(poem)}`,
    '',
    poem.text.trim(),
    '',
  ].join('\n');

/** Whether a scroll was written by a servant. */
export const isServantScroll = (text: string): boolean =>
  parseFrontMatter(text).props.some(([key]) => key === 'servant');

const firstHeading = /^\s*(#\s[^\r\n]*)/;

/** The poem itself in such a scroll. */
export const poemBody = (text: string): string =>
  parseFrontMatter(text).body.replace(firstHeading, '').replaceAll('\r\n', '\n').trim();

/** The scroll with another text below its title, and the count of its revisions. */
export function revisedMarkdown(text: string, body: string, count: number): string {
  const hasFront = parseFrontMatter(text).front !== '';
  const counted = hasFront ? setFrontMatterKey(text, 'revised', String(count)) : text;
  const { front, body: before } = parseFrontMatter(counted);
  const heading = firstHeading.exec(before)?.[1];
  const parts = [...(heading === undefined ? [] : [heading]), `${body.trim()}\n`];
  return (hasFront ? `${front}\n` : '') + parts.join('\n\n');
}
