import { decodeEntities } from '../../engine/entities';
import { controlCharPattern } from '../../engine/svg-text';

/** What stands for a target that may not be used. */
export const blankTarget = 'about:blank';

const mostPasses = 32;

/** All these are ways to hide a scheme from its reader. */
const invisible = new RegExp(
  `${controlCharPattern.source}|[\\t\\n\\r\\u0080-\\u009f\\u2000-\\u200d\\ufeff]`,
  'gu',
);
const characterNumbers = /&#(\w+);?/g;
const namedBlanks = /&(?:newline|tab);/gi;
const escapedBlanks = /(?:\\|%5[cC])(?:[nrt]|%6[eE]|%7[24])/g;
const disguises = [invisible, characterNumbers, namedBlanks, escapedBlanks];

const refusedSchemes = /^\W*(?:javascript|data|vbscript)/;

function percentDecoded(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

/** Takes away all disguises; nothing when there are too many layers of them. */
export function cleanUrl(url: string, decode: boolean): string | undefined {
  const decoded = decode ? percentDecoded : (text: string) => text;
  let text = decoded(url.trim());
  for (let pass = 0; pass < mostPasses; pass++) {
    text = text
      .replace(invisible, '')
      .replace(characterNumbers, (_, number: string) =>
        String.fromCharCode(/^\d+$/.test(number) ? Number(number) : 0),
      )
      .replace(namedBlanks, '')
      .replace(invisible, '')
      .replace(escapedBlanks, '');
    text = decoded(text.trim());
    const current = text;
    if (disguises.every((disguise) => current.search(disguise) < 0)) return text;
  }
  return undefined;
}

/** The target without anything hidden in it, or `blankTarget` when it could run something. */
export function sanitizeUrl(url: string | undefined): string {
  if (!url) return blankTarget;
  const read = cleanUrl(url, true);
  const written = cleanUrl(url, false);
  if (!read || !written) return blankTarget;
  if (/^[./]/.test(read)) return written;

  const scheme = /^\s*([^]*(?::|&colon;))/i.exec(read)?.[1]?.toLowerCase().trim();
  if (scheme === undefined) return written;
  if (refusedSchemes.test(scheme)) return blankTarget;
  const target = written.trimStart().replaceAll('\\', '/');
  if (scheme !== 'http:' && scheme !== 'https:') return target;
  return URL.canParse(target) ? new URL(target).href : blankTarget;
}

/** `sanitizeUrl` for a target in a diagram's source. */
export const sanitizeSourceUrl = (text: string): string => sanitizeUrl(decodeEntities(text));
