import { decodeUtf8, sha256Hex } from '~/base/bytes';
import { indexNote, type NoteIndexEntry } from '~/grammar/scroll-record';

/** A scroll to look at. */
export interface WantedScroll {
  readonly path: string;
  /** When it was modified as its record was made, in ms. Unless it was modified since, it isn't read. */
  readonly known: number | undefined;
}

/** What a scroll holds now. */
export interface ReadScroll {
  readonly time: number | undefined;
  readonly hash: string;
  readonly record: NoteIndexEntry;
}

export type FoundScroll = ReadScroll | 'known' | 'gone' | 'failed';

interface OpenedFile {
  readonly time: number | undefined;
  /** Null when there is no file. */
  bytes(): Promise<Uint8Array | null>;
}

/** Looks at scrolls side by side, and answers in their order. Runs on the page and in workers. */
export const readScrolls = (
  scrolls: readonly WantedScroll[],
  open: (path: string) => Promise<OpenedFile>,
): Promise<readonly FoundScroll[]> => {
  const read = async ({ path, known }: WantedScroll): Promise<FoundScroll> => {
    const { time, bytes } = await open(path);
    if (known !== undefined && time === known) return 'known';
    const content = await bytes();
    if (!content) return 'gone';
    return { time, hash: await sha256Hex(content), record: indexNote(decodeUtf8(content).text) };
  };
  return Promise.all(scrolls.map((scroll) => read(scroll).catch(() => 'failed' as const)));
};
