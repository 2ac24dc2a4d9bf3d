/** Half heads lie on one side of the line, seen from where the message comes from. */
export type HeadKind =
  | 'none'
  | 'point'
  | 'cross'
  | 'open'
  | 'halfLeft'
  | 'halfRight'
  | 'stickLeft'
  | 'stickRight';

/** How the line of a message looks. */
export interface MessageLine {
  readonly isDotted: boolean;
  readonly head: HeadKind;
  /** Whether a head stands at the sender, and at the receiver. */
  readonly atStart: boolean;
  readonly atEnd: boolean;
}

/** The arrows as they are written, with the names that errors give them. */
const arrowTable = [
  ['->', 'SOLID_OPEN_ARROW', 'none'],
  ['-->', 'DOTTED_OPEN_ARROW', 'none'],
  ['->>', 'SOLID_ARROW', 'point'],
  ['-->>', 'DOTTED_ARROW', 'point'],
  ['<<->>', 'BIDIRECTIONAL_SOLID_ARROW', 'point'],
  ['<<-->>', 'BIDIRECTIONAL_DOTTED_ARROW', 'point'],
  ['-x', 'SOLID_CROSS', 'cross'],
  ['--x', 'DOTTED_CROSS', 'cross'],
  ['-)', 'SOLID_POINT', 'open'],
  ['--)', 'DOTTED_POINT', 'open'],
  ['-|\\', 'SOLID_ARROW_TOP', 'halfLeft'],
  ['--|\\', 'SOLID_ARROW_TOP_DOTTED', 'halfLeft'],
  ['-|/', 'SOLID_ARROW_BOTTOM', 'halfRight'],
  ['--|/', 'SOLID_ARROW_BOTTOM_DOTTED', 'halfRight'],
  ['-\\\\', 'STICK_ARROW_TOP', 'stickLeft'],
  ['--\\\\', 'STICK_ARROW_TOP_DOTTED', 'stickLeft'],
  ['-//', 'STICK_ARROW_BOTTOM', 'stickRight'],
  ['--//', 'STICK_ARROW_BOTTOM_DOTTED', 'stickRight'],
  ['/|-', 'SOLID_ARROW_TOP_REVERSE', 'halfLeft'],
  ['/|--', 'SOLID_ARROW_TOP_REVERSE_DOTTED', 'halfLeft'],
  ['\\|-', 'SOLID_ARROW_BOTTOM_REVERSE', 'halfRight'],
  ['\\|--', 'SOLID_ARROW_BOTTOM_REVERSE_DOTTED', 'halfRight'],
  ['//-', 'STICK_ARROW_TOP_REVERSE', 'stickLeft'],
  ['//--', 'STICK_ARROW_TOP_REVERSE_DOTTED', 'stickLeft'],
  ['\\\\-', 'STICK_ARROW_BOTTOM_REVERSE', 'stickRight'],
  ['\\\\--', 'STICK_ARROW_BOTTOM_REVERSE_DOTTED', 'stickRight'],
] as const satisfies readonly (readonly [sign: string, name: string, head: HeadKind])[];

/** A sign that ends with its line has its head at the sender. */
export const arrows = arrowTable.map(([sign, name, head]) => ({
  sign,
  name,
  line: {
    isDotted: sign.includes('--'),
    head,
    atStart: sign.startsWith('<') || sign.endsWith('-'),
    atEnd: !sign.endsWith('-'),
  } satisfies MessageLine,
}));
