import { controlCharPattern, escapeXml } from '../../engine/svg-text';
import type { DiagramLink, RenderOptions } from '../../engine/type-module';
import { blankTarget, cleanUrl, sanitizeUrl } from '../keeping/url-cleaning';

const linkSchemes = ['http', 'https', 'mailto', 'tel'];
const imageSchemes = ['http', 'https'];

const strippedFromRaw = new RegExp(`[\\t\\n\\r]|${controlCharPattern.source}`, 'gu');

/** Relative targets have no scheme; those that begin with two slashes leave the site without one. */
function hasAllowedScheme(url: string, schemes: readonly string[]): boolean {
  if (/^[\\/]{2}/.test(url)) return false;
  const scheme = /^([a-z][a-z\d+.-]*):/i.exec(url)?.[1];
  return scheme === undefined || schemes.includes(scheme.toLowerCase());
}

function allowed(url: string, schemes: readonly string[]): string | undefined {
  const cleaned = cleanUrl(url, true);
  if (cleaned === undefined) return undefined;
  return hasAllowedScheme(url, schemes) && hasAllowedScheme(cleaned, schemes) ? url : undefined;
}

/** The target itself when a link may lead there. */
export const allowedLink = (url: string, options: RenderOptions): string | undefined =>
  options.links === false ? undefined : allowed(url, options.linkSchemes ?? linkSchemes);

/** The address itself when an image may be shown from there. */
export const allowedImage = (url: string, options: RenderOptions): string | undefined =>
  options.images === false ? undefined : allowed(url, options.imageSchemes ?? imageSchemes);

/** Whether a text that nobody has cleaned, such as a label, may be a link's target. */
export function isSafeLink(url: string, options: RenderOptions): boolean {
  const sanitized = sanitizeUrl(url);
  if (sanitized === blankTarget || allowedLink(sanitized, options) === undefined) return false;
  const stripped = url.replace(strippedFromRaw, '').replace(/^[\0- ]+/, '');
  return allowedLink(stripped, options) !== undefined;
}

export function linkRelAttr({ linkRel = 'noopener' }: RenderOptions): string {
  return linkRel && ` rel="${escapeXml(linkRel)}"`;
}

/**
 * Makes a link of the content and notes it, when it may lead to `url`, which `sanitizeSourceUrl` has cleaned. Otherwise
 * the content stays as it is.
 */
export function wrapLink(
  content: string,
  url: string,
  id: string,
  links: DiagramLink[],
  options: RenderOptions,
  extraAttrs = '',
): string {
  const href = allowedLink(url, options);
  if (href === undefined) return content;
  links.push({ id, href, internal: false });
  return `<a href="${escapeXml(href)}"${extraAttrs}${linkRelAttr(options)}>${content}</a>`;
}
