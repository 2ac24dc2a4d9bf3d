import { StyleBits, type TextMeasurer } from '../../engine/text-style';
import { rewrapAtSigns, rewrapByChars } from '../../kit/drawing/character-wrapping';
import type { LabelLayout } from '../../kit/drawing/label-types';
import { rememberLabels } from '../../kit/drawing/remembered-labels';
import type { SequenceSizes } from './sizes';

/** In a narrow build, words are broken only when they are wider than this. */
const leastBreakWidth = 120;

/** Lays out a text; it wraps at `width`, or doesn't without one. */
export type TextLayout = (text: string, size: number, width?: number) => LabelLayout;

const layoutWith = (measurer: TextMeasurer): TextLayout => {
  const labels = rememberLabels(measurer);
  return (text, size, width = Infinity) => labels(text, false, size, width);
};

/** Shared by all builds of a render, which need most labels more than once. */
export interface LabelSource {
  readonly measurer: TextMeasurer;
  readonly texts: TextLayout;
  readonly messages: TextLayout;
}

export function labelSource(measurer: TextMeasurer, hasMonospaceMessages: boolean): LabelSource {
  const texts = layoutWith(measurer);
  const monospace: TextMeasurer = {
    width: (text, size, style) => measurer.width(text, size, style | StyleBits.monospace),
  };
  return { measurer, texts, messages: hasMonospaceMessages ? layoutWith(monospace) : texts };
}

/** Lays out labels as one build wants them. `wraps` is what the source says of the label. */
export class SequenceLabels {
  constructor(
    readonly source: LabelSource,
    private readonly sizes: SequenceSizes,
  ) {}

  /** A text of a head, a note, a box or a frame. */
  text(text: string, size: number, wraps: boolean, width = this.sizes.wrapWidth): LabelLayout {
    return this.fitted(this.source.texts, text, size, wraps, width);
  }

  message(text: string, wraps: boolean, width = this.sizes.wrapWidth): LabelLayout {
    return this.fitted(this.source.messages, text, this.sizes.messageSize, wraps, width);
  }

  private fitted(
    layout: TextLayout,
    text: string,
    size: number,
    wraps: boolean,
    width: number,
  ): LabelLayout {
    const { isNarrow } = this.sizes;
    const label = layout(text, size, wraps || isNarrow ? width : undefined);
    if (!isNarrow) return label;
    const { measurer } = this.source;
    const words = rewrapAtSigns(label, measurer, width);
    return rewrapByChars(words, measurer, Math.max(leastBreakWidth, width));
  }
}
