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
    type: 'swimlane',
    kind: 'small',
    part: '.dravik-swimlane',
    because: 'Lanes stand side by side, however narrow the place is; the viewer enlarges them.',
  },
  {
    type: 'treemap',
    kind: 'cut',
    part: '.dravik-node',
    because: 'A tile is as large as its value. Its tooltip tells the whole name.',
  },
];

export const isAllowed = (type: string, { kind, elements }: ReaderFault): boolean =>
  allowedFaults.some(
    (allowed) =>
      (allowed.type === 'all' || allowed.type === type) &&
      allowed.kind === kind &&
      elements.some((element) => element.closest(allowed.part)),
  );
