import type { ReaderFault, ReaderFaultKind } from './reader-faults';

/** Something that a type may do although the reader's eye would object. */
interface AllowedFault {
  /** "all" for every type. */
  readonly type: string;
  readonly kind: ReaderFaultKind;
  /** One of the parts that meet, or what it lies in, matches this selector. */
  readonly part: string;
  readonly because: string;
}

const allowedFaults: readonly AllowedFault[] = [
  {
    type: 'all',
    kind: 'crossed',
    part: '.dravik-cluster-title',
    because: 'There was no place beside the edges; a halo keeps the title readable.',
  },
  {
    type: 'architecture',
    kind: 'cut',
    part: '.dravik-icon-text',
    because: 'A tile has room for a few letters in place of an icon; the name stands below it.',
  },
  {
    type: 'architecture',
    kind: 'small',
    part: '.dravik-icon-text',
    because: 'The same letters; the name is larger.',
  },
  {
    type: 'treemap',
    kind: 'cut',
    part: '.dravik-node',
    because: 'A tile is as large as its value. Its tooltip tells the whole name.',
  },
  {
    type: 'cynefin',
    kind: 'edge',
    part: '.dravik-edge-label',
    because:
      'Of two arrows over a row of texts the outer one passes under the label of the inner one.',
  },
  {
    type: 'wardley',
    kind: 'edge',
    part: '.dravik-wardley',
    because:
      'Authors place the components, and links are straight; a label that one runs under has a plate.',
  },
  {
    type: 'sankey',
    kind: 'crossed',
    part: '.dravik-sankey-link',
    because: 'Names lie on the flows, which are only washes.',
  },
];

export const isAllowed = (type: string, { kind, elements }: ReaderFault): boolean =>
  allowedFaults.some(
    (allowed) =>
      (allowed.type === 'all' || allowed.type === type) &&
      allowed.kind === kind &&
      elements.some((element) => element.closest(allowed.part)),
  );
