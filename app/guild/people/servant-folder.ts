import { servantsFolder } from '~/grammar/places';

/** A name or title as a file can bear it; "" when nothing is left of it. */
export const archiveName = (text: string): string =>
  text
    .replace(/[\\/:*?"<>|#^[\]]/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()
    .replace(/^\.+/, '')
    .slice(0, 60)
    .trim();

/** Where a servant keeps what it wrote. */
export const servantArchiveFolder = (name: string): string =>
  `${servantsFolder}/${archiveName(name) || '서번트'}`;
