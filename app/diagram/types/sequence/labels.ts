import { StyleBits, type TextMeasurer } from '../../engine/text-style';
import { rewrapAtSigns, rewrapByChars } from '../../kit/drawing/character-wrapping';
import type { LabelLayout } from '../../kit/drawing/label-types';
import { rememberLabels, type LabelMaker } from '../../kit/drawing/remembered-labels';
import type { SequenceSizes } from './sizes';

/** In a narrow build, words are broken only when they are wider than this. */
const leastBreakWidth = 120;

/** Lays out texts of one font. */
class TextSource {
  private readonly labels: LabelMaker;

  constructor(readonly measurer: TextMeasurer) {
    this.labels = rememberLabels(measurer);
  }

  /** The text wraps at `width`, or doesn't without one. */
  layout(text: string, size: number, width = Infinity): LabelLayout {
    return this.labels(text, false, size, width);
  }
}

/** Shared by all builds of a render, which need most labels more than once. */
export interface LabelSource {
  readonly texts: TextSource;
  readonly messages: TextSource;
}

export function labelSource(measurer: TextMeasurer, hasMonospaceMessages: boolean): LabelSource {
  const texts = new TextSource(measurer);
  if (!hasMonospaceMessages) return { texts, messages: texts };
  const monospace: TextMeasurer = {
    width: (text, size, style) => measurer.width(text, size, style | StyleBits.monospace),
  };
  return { texts, messages: new TextSource(monospace) };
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
    source: TextSource,
    text: string,
    size: number,
    wraps: boolean,
    width: number,
  ): LabelLayout {
    const { isNarrow } = this.sizes;
    const label = source.layout(text, size, wraps || isNarrow ? width : undefined);
    if (!isNarrow) return label;
    const words = rewrapAtSigns(label, source.measurer, width);
    return rewrapByChars(words, source.measurer, Math.max(leastBreakWidth, width));
  }
}
