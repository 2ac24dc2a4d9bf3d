import { decodeEntities } from '../../engine/entities';
import { escapeSourceText, escapeXml } from '../../engine/svg-text';
import type { DiagramLink, RenderOptions } from '../../engine/type-module';
import { isSafeLink, linkRelAttr, wrapLink } from '../drawing/safe-links';

/** What a click on a node does and what resting on it tells. */
interface NodeClick {
  readonly id: string;
  /** Cleaned by `sanitizeSourceUrl`. */
  readonly link?: string | undefined;
  readonly linkTarget?: string | undefined;
  readonly tooltip?: string | undefined;
}

/** The content of a node with its tooltip and link. */
export function clickable(
  content: string,
  { id, link, linkTarget, tooltip }: NodeClick,
  links: DiagramLink[],
  options: RenderOptions,
): string {
  const told = tooltip ? `<title>${escapeSourceText(tooltip)}</title>${content}` : content;
  if (!link) return told;
  const target = linkTarget ? ` target="${escapeXml(linkTarget)}"` : '';
  return wrapLink(told, link, id, links, options, target);
}

export const isInternalLink = (classSuffix: string): boolean =>
  classSuffix.split(' ').includes('internal-link');

/** Makes a node's label lead to what the host knows by the name that it shows. */
export function internalLink(
  label: string,
  name: string,
  id: string,
  links: DiagramLink[],
  options: RenderOptions,
): string {
  if (options.links === false || !name) return label;
  const target = decodeEntities(name);
  links.push({ id, href: target, internal: true });
  const escaped = escapeXml(target);
  const href = isSafeLink(target, options) ? ` href="${escaped}"${linkRelAttr(options)}` : '';
  return `<a class="internal-link"${href} data-href="${escaped}">${label}</a>`;
}
