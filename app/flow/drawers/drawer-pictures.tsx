import type { Drawing } from '~/ui/icon-drawings';

import './drawer-pictures.css';

/** The width of what is drawn in a drawer. */
export const drawerWidth = 268;

/** One for each drawer, in the hand of the house's icons. */
export const drawerGlyphs = {
  song: { line: 'M5 18.5V7.25L12.5 5v11M19 18.5V9' },
  pitch: { line: 'M3.75 5.5h16.5M6 5.5v13M12 5.5V15M18 5.5v5.75' },
  time: {
    line: 'M3.75 18.5h16.5M4.75 18.5V6.5M8.4 18.5V14M12 18.5V10M15.6 18.5V14M19.25 18.5V6.5',
  },
  change: {
    line: 'M3.5 13.5c2.4-6.5 4.9-6.5 7.25 0s5 5.5 8.25-4M15.25 9.5l3.9-.6 1.1 3.8',
  },
  sound: { line: 'M6 4.75v14.5M12 4.75v14.5M18 4.75v14.5M4 14.5h4M10 8.5h4M16 12h4' },
  inst: {
    line: 'M5.75 5h12.5a2 2 0 0 1 2 2v4a2 2 0 0 1-2 2H5.75a2 2 0 0 1-2-2V7a2 2 0 0 1 2-2zM5 16.5V19M8.5 16.5V19M12 16.5V19M15.5 16.5V19M19 16.5V19M9.25 5v4M14.75 5v4',
  },
  fx: {
    line: 'M2.75 12h4.5M16.75 12h4.5M9 7.25h6A1.75 1.75 0 0 1 16.75 9v6A1.75 1.75 0 0 1 15 16.75H9A1.75 1.75 0 0 1 7.25 15V9A1.75 1.75 0 0 1 9 7.25z',
  },
} as const satisfies Readonly<Record<string, Drawing>>;

export type DrawerKey = keyof typeof drawerGlyphs;

export const diceDrawing: Drawing = {
  line: 'M8 4.25h8A3.75 3.75 0 0 1 19.75 8v8A3.75 3.75 0 0 1 16 19.75H8A3.75 3.75 0 0 1 4.25 16V8A3.75 3.75 0 0 1 8 4.25z',
  dots: 'M8.75 8.75h.01M15.25 8.75h.01M12 12h.01M8.75 15.25h.01M15.25 15.25h.01',
  width: 2.3,
};

/** Never negative, and rounded. */
export const binaryText = (value: number): string => Math.max(0, Math.round(value)).toString(2);

/** Ones as upright strokes and noughts as dashes, from x on above y. */
function binaryStripPath(digits: string, x: number, y: number, height = 7): string {
  let at = x;
  let path = '';
  for (const digit of digits) {
    path += digit === '1' ? `M${at + 1.5} ${y}V${y - height}` : `M${at} ${y - height / 2}h5`;
    at += digit === '1' ? 4 : 7;
  }
  return path;
}

interface BinaryStripProps {
  readonly digits: string;
  readonly width?: number;
}

export const BinaryStrip = ({ digits, width = drawerWidth }: BinaryStripProps) => (
  <svg className="vk-binary" viewBox={`0 0 ${width} 12`} width={width} aria-hidden>
    <path d={binaryStripPath(digits, 0, 10, 8)} />
  </svg>
);

interface PictureProps {
  readonly width: number;
  readonly height: number;
  /** What is in use, and what is not. */
  readonly path: string;
  readonly quiet?: string;
}

/** A small drawing of strokes beside a name. */
export const Picture = ({ width, height, path, quiet }: PictureProps) => (
  <svg className="vk-pic" width={width} height={height} aria-hidden>
    {quiet && <path className="is-quiet" d={quiet} />}
    <path d={path} />
  </svg>
);

/** Strokes that stand side by side on a line. */
export const strokes = (places: readonly number[], from: number, to: number): string =>
  places.map((x) => `M${x} ${from}V${to}`).join('');

interface LegendMark {
  readonly text: string;
  /** A stroke in a box of 14 by 10. */
  readonly path?: string;
  /** "is-bold", "is-disc", "is-now" and "is-faint" draw it as the picture does. */
  readonly look?: string;
}

/** Strokes that legends name. */
export const legendMarks = {
  long: 'M7 1v8',
  half: 'M7 4.5v4.5',
  short: 'M7 7v2',
  dash: 'M4 5h6',
  dot: 'M7 5h.01',
  ring: 'M3 5a4 4 0 1 0 8 0a4 4 0 1 0-8 0M7 5h.01',
  wave: 'M1 5c2-4 4-4 6 0s4 4 6 0',
} as const;

/** Says what the strokes of a picture mean. */
export const Legend = ({ marks }: { readonly marks: readonly LegendMark[] }) => (
  <p className="vk-legend">
    {marks.map(({ text, path, look }) => (
      <span key={text}>
        {path && (
          <svg width={14} height={10} className={look} aria-hidden>
            <path d={path} />
          </svg>
        )}
        {text}
      </span>
    ))}
  </p>
);
