import './icon.css';
import {
  markDrawings,
  railIcons,
  uiIcons,
  type Drawing,
  type RailIconId,
  type UiIconId,
} from './icon-drawings';

export type { RailIconId, UiIconId };

/** An interface icon in the current text colour. Names of controls stand beside it, never in it. */
export const Icon = ({ id, size = 16 }: { id: UiIconId; size?: number }) => (
  <Glyph drawing={uiIcons[id]} size={size} />
);

interface GlyphProps {
  /** Missing when the id came from outside and names no icon. */
  readonly drawing: Drawing | undefined;
  readonly size?: number;
}

/** A feature's own small picture, drawn as the interface's icons are. */
export const Glyph = ({ drawing, size = 18 }: GlyphProps) => (
  <Strokes drawing={drawing} className="vk-i" size={size} pen={1.6} />
);

/** A stage's icon. */
export const RailIcon = ({ id, size = 22 }: { id: RailIconId; size?: number }) => (
  <Strokes drawing={railIcons[id]} className="vk-r" size={size} pen={1.5} />
);

/** A plug-in's own icon, given as markup; without it the jigsaw piece. */
export function SlotIcon({ svg, size = 16 }: { svg?: string | undefined; size?: number }) {
  if (!svg) return <Icon id="puzzle" size={size} />;
  return (
    <i
      className="vk-slot-icon"
      aria-hidden
      style={{ width: size, height: size }}
      // Plug-ins run with the page's own rights: their drawing can do no more than they can.
      // oxlint-disable-next-line react/no-danger
      dangerouslySetInnerHTML={{ __html: svg }}
    />
  );
}

/** The product's mark in the current text colour. */
export const Mark = ({ size }: { size: number }) => (
  <svg width={size} height={size} viewBox="0 0 100 100" fill="currentColor" aria-hidden>
    <path d={size < 32 ? markDrawings.small : markDrawings.mark} />
  </svg>
);

interface StrokesProps extends Required<GlyphProps> {
  readonly className: string;
  readonly pen: number;
}

const Strokes = ({ drawing, className, size, pen }: StrokesProps) => (
  <svg
    className={className}
    width={size}
    height={size}
    viewBox="0 0 24 24"
    fill="none"
    stroke="currentColor"
    strokeWidth={pen}
    strokeLinecap="round"
    strokeLinejoin="round"
    aria-hidden
  >
    {drawing?.line && <path d={drawing.line} />}
    {drawing?.dots && <path d={drawing.dots} strokeWidth={drawing.width} />}
  </svg>
);
