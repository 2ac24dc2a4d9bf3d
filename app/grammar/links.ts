import { isIndexable } from './scroll-names';
import { isVaultPath, staysInVault } from './vault-paths';

const scrollEnding = /\.md$/i;

/**
 * The names that a text links to with "[[name]]" or "![[name]]", in order, without headings and
 * aliases.
 */
export function wikiTargets(body: string): string[] {
  const beforeClosing = body.split(']]').slice(0, -1);
  return beforeClosing.flatMap((piece) => {
    const line = piece.slice(piece.lastIndexOf('\n') + 1);
    const opening = line.indexOf('[[');
    if (opening < 0) return [];
    const [target] = line.slice(opening + 2).split(/[#|\]]/, 1);
    return target?.trim() || [];
  });
}

/**
 * Whether a link's target is the name of the scroll, alone or with folders before it. Names are
 * compared in one Unicode form, since some systems take Hangul apart.
 */
function isLinkTo(target: string, path: string): boolean {
  const name = nameOf(target);
  const full = nameOf(path);
  return name !== '' && (full === name || full.endsWith(`/${name}`));
}

const nameOf = (path: string): string => path.replace(scrollEnding, '').normalize();

/** The scroll that a link's target names, null for none. Of several, the one nearest to the root. */
export function resolveWikiLink(target: string, files: readonly string[]): string | null {
  const depth = (path: string) => path.split('/').length;
  const [nearest] = files
    .filter((path) => scrollEnding.test(path) && isLinkTo(target, path))
    .sort((a, b) => depth(a) - depth(b) || a.length - b.length);
  return nearest ?? null;
}

export interface LinkedScroll {
  readonly path: string;
  /** False when the scroll has yet to be made at that path. */
  readonly exists: boolean;
}

/**
 * The scroll that a wiki link's target or a Markdown link's address leads to, null when it means
 * no scroll: a place on the same page, a picture, something outside the vault.
 */
export function linkedScroll(target: string, files: readonly string[]): LinkedScroll | null {
  const [written = ''] = target.replace(/^<([^]*)>$/, '$1').split('#', 1);
  const name = decodedAddress(written).trim();
  const found =
    resolveWikiLink(written.trim(), files) ??
    resolveWikiLink(name.replace(/^(?:\.{0,2}\/)+/, ''), files);
  if (found !== null) return { path: found, exists: true };
  if (isVaultPath(name) && !scrollEnding.test(name)) return null;
  const path = `${name.replace(scrollEnding, '').replace(/[\\:*?"<>|]/g, '-')}.md`;
  return isIndexable(path) && staysInVault(path) ? { path, exists: false } : null;
}

/** What an address means with its "%20" and the like; as it is written where that means nothing. */
export function decodedAddress(address: string): string {
  try {
    return decodeURIComponent(address);
  } catch {
    return address;
  }
}
