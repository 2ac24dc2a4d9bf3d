import { isSpaceCode, isWordCode } from '../../engine/character-tests';
import { StyleBits } from '../../engine/text-style';
import { allowedTags, tagStyles } from './label-tags';

/** A stretch of a label's text in one style; entities and icons aren't read yet. */
interface StyledText {
  readonly text: string;
  readonly style: StyleBits;
}

/** Reads the markup of a label line by line. Tags stay open from one line to the next, Markdown emphasis doesn't. */
export class LabelMarkup {
  /** What the open tags say, over the style of the whole label. */
  private tagStyle: StyleBits;
  /** Open subscripts and superscripts; only the innermost counts. */
  private readonly shifts: StyleBits[] = [];

  constructor(
    private readonly baseStyle: StyleBits,
    private readonly markdown: boolean,
  ) {
    this.tagStyle = baseStyle;
  }

  readLine(line: string): readonly StyledText[] {
    const texts: StyledText[] = [];
    let style = this.tagStyle;
    let emphasis: StyleBits = 0;
    let text = '';
    const flush = () => {
      if (text) texts.push({ text, style: style | (this.shifts.at(-1) ?? 0) });
      text = '';
    };

    for (let at = 0; at < line.length;) {
      const char = line.charAt(at);
      const tag = char === '<' ? readTag(line, at) : undefined;
      if (tag) {
        if (tag.style) {
          flush();
          style = this.applyTag(tag.style, tag.closes, style);
        }
        at = tag.end;
      } else if (this.markdown && (char === '*' || char === '_')) {
        const marker = line.charAt(at + 1) === char ? char + char : char;
        const bit = marker.length === 2 ? StyleBits.bold : StyleBits.italic;
        const turns =
          (emphasis & bit) === 0 ? canOpen(line, at, marker) : canClose(line, at, marker);
        if (turns) {
          flush();
          emphasis ^= bit;
          style = this.switched(style, bit, (emphasis & bit) !== 0);
        } else {
          text += marker;
        }
        at += marker.length;
      } else {
        text += char;
        at++;
      }
    }
    flush();
    return texts;
  }

  /** The style after a tag, noting it for the lines to come. */
  private applyTag(bit: StyleBits, closes: boolean, style: StyleBits): StyleBits {
    if (bit === StyleBits.subscript || bit === StyleBits.superscript) {
      const open = this.shifts.lastIndexOf(bit);
      if (!closes) this.shifts.push(bit);
      else if (open >= 0) this.shifts.splice(open, 1);
      return style;
    }
    this.tagStyle = this.switched(this.tagStyle, bit, !closes);
    return this.switched(style, bit, !closes);
  }

  /** What the whole label has can't be switched off. */
  private switched(style: StyleBits, bit: StyleBits, on: boolean): StyleBits {
    return on || this.baseStyle & bit ? style | bit : style & ~bit;
  }
}

const tagPattern = /<(\/?)([a-z][\w-]*)(?:\s[^<>]*)?\/?>/iy;

/** The known tag at that place; any other is text. */
function readTag(line: string, at: number) {
  tagPattern.lastIndex = at;
  const [, slash, name = ''] = tagPattern.exec(line) ?? [];
  const tagName = name.toLowerCase();
  const style = tagStyles.get(tagName);
  if (style === undefined && !allowedTags.has(tagName)) return undefined;
  return { style, closes: slash === '/', end: tagPattern.lastIndex };
}

const isSpaceAt = (line: string, at: number) =>
  at < 0 || at >= line.length || isSpaceCode(line.charCodeAt(at));

const canOpen = (line: string, at: number, marker: string) =>
  !isSpaceAt(line, at + marker.length) &&
  !isInsideWord(line, at, marker) &&
  line.includes(marker, at + marker.length);

const canClose = (line: string, at: number, marker: string) =>
  !isSpaceAt(line, at - 1) && !isInsideWord(line, at, marker);

/** Names such as snake_case aren't emphasised. */
const isInsideWord = (line: string, at: number, marker: string) =>
  marker.startsWith('_') &&
  isWordCode(line.charCodeAt(at - 1)) &&
  isWordCode(line.charCodeAt(at + marker.length));
