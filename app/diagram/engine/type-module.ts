import type { DataMap, DataValue, DiagramConfig } from './config';
import type { TextMeasurer } from './text-style';

/** A diagram type, and the name of the language's variant that was found. */
export interface Detection {
  readonly type: string;
  readonly mermaidType: string;
}

/** One diagram type: reads its own language into a model and draws that model. */
export interface TypeModule<Model extends object = object> {
  /** The key under which detection, configuration and the table of types know it. */
  readonly type: string;
  /** The configuration section, when it isn't named by the type. */
  readonly section?: string;
  /** Labels may hold math. */
  readonly math?: boolean;
  /** `parse` wants the comment lines. */
  readonly keepComments?: boolean;
  /** The series colours that a source's theme variables set, in their order; `palette.ts` has what most types need. */
  readonly themeColours?: (theme: DataMap) => readonly DataValue[];
  /**
   * `text` ends with a line feed and holds entity placeholders (`entities`); `lineOffset` counts the lines that
   * were cut off above it. Fails with a `DravikError`.
   */
  parse(
    text: string,
    config: DiagramConfig,
    title: string | undefined,
    lineOffset: number,
    limits: ParseLimits,
  ): Model;
  /** Called several times for one model, which it only reads. */
  render(model: Model, config: DiagramConfig, options: RenderOptions): Drawing;
}

interface ParseLimits {
  readonly maxEdges: number;
}

export interface ParseOptions {
  /** The longest source that is read, in UTF-16 units: 50,000 unless given. */
  readonly limit?: number;
  /** 5,000 unless given. */
  readonly maxEdges?: number;
  /** The host's settings, section by section; the source's own replace them section by section. */
  readonly config?: Readonly<Record<string, unknown>>;
}

export interface RenderOptions {
  /** 16 unless given. */
  readonly fontSize?: number;
  readonly fontFamily?: string;
  readonly fontFamilyMono?: string;
  /** What types measure with; read it through `measurerOf`. */
  readonly measurer?: TextMeasurer;
  /** The margin around the drawing: 8 unless given. */
  readonly padding?: number;
  /** The width that the drawing should fit into; none when absent or not positive. */
  readonly maxWidth?: number;
  /** False keeps the author's direction in a narrow place. */
  readonly autoDirection?: boolean;
  /** The width below which a layout may turn: 640 unless given. */
  readonly directionBreakpoint?: number;
  /** False gives a drawing of fixed size. */
  readonly responsive?: boolean;
  readonly icons?: IconHook;
  readonly math?: MathHook;
  /** What ids inside the drawing begin with. */
  readonly idPrefix?: string;
  readonly links?: boolean;
  readonly linkSchemes?: readonly string[];
  readonly images?: boolean;
  readonly imageSchemes?: readonly string[];
  readonly linkRel?: string;
  /** The longest drawing that is returned, in UTF-16 units: 4,000,000 unless given. */
  readonly outputLimit?: number;
  /** Parts drawn in the monospace font, by type: "messages", "attributes", "members", "files". */
  readonly monospace?: readonly string[];
  /** What counts as today, in milliseconds since 1970; the clock's time unless given. */
  readonly now?: number;
}

/** The inside of a 24 × 24 icon as SVG, or nothing for a name that it doesn't know. */
export type IconHook = (name: string) => string | null | undefined;

/** A drawn formula, or nothing for a text that it can't set. */
export type MathHook = (tex: string, size: number) => MathDrawing | null | undefined;

export type MathDrawing = { readonly width: number; readonly height: number } & (
  | { readonly svg: string; readonly html?: undefined }
  | { readonly html: string; readonly svg?: undefined }
);

export interface Drawing {
  readonly svg: string;
  readonly width: number;
  readonly height: number;
  readonly links: readonly DiagramLink[];
}

export interface DiagramLink {
  /** The node or task that carries the link. */
  readonly id: string;
  readonly href: string;
  /** `href` is a name that the host resolves, not an address. */
  readonly internal: boolean;
}

export interface RenderResult extends Drawing, Detection {}
