import { decodeUtf8, sha256Hex } from '~/base/bytes';

import { indexNote, type NoteIndexEntry } from './scroll-record';

/** A scroll to look at. */
export interface WantedScroll {
  readonly path: string;
  /** When it was modified as its record was made, in ms. Unless it was modified since, it isn't read. */
  readonly known: number | undefined;
}

/** What a scroll holds now. */
interface ReadScroll {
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

/** Looks at scrolls side by side, and answers in their order. Runs on the page, in workers and in shells. */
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

/** What a shell found, as it sends it: JSON knows no maps. */
type PackedScroll = string | (Omit<ReadScroll, 'record'> & { readonly record: PackedRecord });
type PackedRecord = Omit<NoteIndexEntry, 'props'> & {
  readonly props: readonly (readonly [string, readonly string[]])[];
};

export const packFound = (found: readonly FoundScroll[]): string =>
  JSON.stringify(
    found.map((scroll): PackedScroll => {
      if (typeof scroll === 'string') return scroll;
      const { record } = scroll;
      return { ...scroll, record: { ...record, props: [...record.props] } };
    }),
  );

/** Takes the shell's word for it: both come out of one build, and a check would take as long as the rest. */
export function unpackFound(text: string): readonly FoundScroll[] {
  const packed: readonly PackedScroll[] = JSON.parse(text);
  return packed.map((scroll) => {
    if (scroll === 'known' || scroll === 'gone') return scroll;
    if (typeof scroll === 'string') return 'failed';
    const { record } = scroll;
    return { ...scroll, record: { ...record, props: new Map(record.props) } };
  });
}
