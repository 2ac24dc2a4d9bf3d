import { isSpaceCode } from '../../engine/character-tests';
import { DirectionLines } from '../../kit/reading/direction-lines';
import { HandLexer } from '../../kit/reading/hand-lexer';
import { matchEnd, skipSpaces } from '../../kit/reading/lexer-routines';
import type { FlowDialect, FlowMode, LinkForm, LinkText } from './dialect';
import { token } from './tokens';

/** A sign and its token. In lists, longer signs stand before those that they begin with. */
export type Sign = readonly [sign: string, kind: number];

const openers: readonly (readonly [...Sign, mode: FlowMode])[] = [
  ['(-', token['(-'], 'ellipseText'],
  ['([', token.STADIUMSTART, 'nodeText'],
  ['(((', token.DOUBLECIRCLESTART, 'nodeText'],
  ['(', token.PS, 'nodeText'],
  ['[[', token.SUBROUTINESTART, 'nodeText'],
  ['[(', token.CYLINDERSTART, 'nodeText'],
  ['[/', token.TRAPSTART, 'trapezoidText'],
  ['[\\', token.INVTRAPSTART, 'trapezoidText'],
  ['[', token.SQS, 'nodeText'],
  ['{', token.DIAMOND_START, 'nodeText'],
];

/** Inside a text, these are text or end it. */
const outerOpeners: readonly Sign[] = [
  ['|', token.PIPE],
  ['>', token.TAGEND],
];

/** With the blanks before it; what begins with "%%{" are settings. */
export const commentPattern = /[\t ]*%%(?!\{)[^\n]*/y;

const wordPattern = /[^\s"]+/y;
/** An "@" before a brace or a quote belongs to the data of a shape or to a text. */
const linkIdPattern = /^[^]*@(?!["{])/;

/** The place in a text of nodes and links, and the signs that several modes know. */
export class FlowLexer extends HandLexer<FlowMode> {
  readonly directions: DirectionLines;
  /** Only the first header word is followed by a direction. */
  hasHeader = false;
  /** What the current text of a link ends with. */
  linkText: LinkText | undefined;

  // The answers for places that several tokens in a row ask about: without them, a text of blank lines alone would
  // take time that grows with its square.
  private spaces = { from: 0, to: -1 };
  private stroke: { readonly at: number; readonly form?: LinkForm; readonly end: number } = {
    at: -1,
    end: -1,
  };
  private word = { end: 0, linkIdEnd: -1 };

  constructor(
    text: string,
    readonly dialect: FlowDialect,
  ) {
    super(text, 'main');
    this.directions = new DirectionLines(text, ['TB', 'BT', 'RL', 'LR', 'TD']);
  }

  get char(): string {
    return this.text.charAt(this.at);
  }

  get isAtSpace(): boolean {
    return isSpaceCode(this.text.charCodeAt(this.at));
  }

  startsWith(sign: string): boolean {
    return this.text.startsWith(sign, this.at);
  }

  /** Where a match of the sticky pattern ends that begins here, or at the given place; -1 without one. */
  endOf(pattern: RegExp, at = this.at): number {
    return matchEnd(pattern, this.text, at);
  }

  /** Takes the first of the signs that stands here as a token. */
  takeSign(signs: readonly Sign[]): boolean {
    const found = signs.find(([sign]) => this.startsWith(sign));
    if (!found) return false;
    this.emit(found[1], this.at + found[0].length);
    return true;
  }

  /** Passes the opening quote of a string. */
  openString(): boolean {
    if (this.char !== '"') return false;
    const isMarkdown = this.startsWith('"`');
    this.enter(isMarkdown ? 'markdownString' : 'string');
    this.at += isMarkdown ? 2 : 1;
    return true;
  }

  /** Takes a bracket, after which the text of a node begins. */
  openText(): boolean {
    const found = openers.find(([sign]) => this.startsWith(sign));
    if (!found) return false;
    const [sign, kind, mode] = found;
    this.emit(kind, this.at + sign.length);
    this.enter(mode);
    return true;
  }

  /** Takes one of the signs that begin a text only where none has begun. */
  openOuterText(): boolean {
    if (!this.takeSign(outerOpeners)) return false;
    this.enter('nodeText');
    return true;
  }

  /** Takes a link, or the half of it that stands before its text. */
  takeLink(): boolean {
    const { at, hasHead } = this.strokeStart();
    const { form, end } = this.linkFrom(at);
    if (!form || (form.bare && hasHead)) return false;
    this.emit(form.text ? token.START_LINK : token.LINK, end);
    if (form.text) this.enter('linkText');
    this.linkText = form.text;
    return true;
  }

  /** Takes a link of the form that may also stand inside a node's text. */
  takeBareLink(): boolean {
    const { form, end } = this.linkFrom(this.spacesEnd());
    if (!form?.bare) return false;
    this.emit(token.LINK, end);
    return true;
  }

  /** Where the first stroke of a link would stand that begins here, with whitespace and a head before it. */
  strokeStart(): { readonly at: number; readonly hasHead: boolean } {
    const first = this.spacesEnd();
    const head = this.text.charAt(first);
    const hasHead = head !== '' && this.dialect.linkHeads.includes(head);
    return { at: hasHead ? first + 1 : first, hasHead };
  }

  /** Where the name of a link ends that begins here, with its "@"; -1 when there is none. */
  linkIdEnd(): number {
    if (this.isAtSpace || this.char === '"') return -1;
    if (this.at >= this.word.end) this.word = this.readWord();
    return this.word.linkIdEnd > this.at + 1 ? this.word.linkIdEnd : -1;
  }

  private readWord() {
    const end = this.endOf(wordPattern);
    const id = linkIdPattern.exec(this.text.slice(this.at, end + 1))?.[0];
    return { end, linkIdEnd: id === undefined ? -1 : this.at + id.length };
  }

  private linkFrom(at: number) {
    if (this.stroke.at !== at) {
      this.stroke = { at, end: -1 };
      for (const form of this.dialect.linkForms) {
        const end = this.endOf(form.pattern, at);
        if (end < 0) continue;
        this.stroke = { at, form, end };
        break;
      }
    }
    return this.stroke;
  }

  /** The first place from here on that holds no whitespace. */
  private spacesEnd(): number {
    const { from, to } = this.spaces;
    if (this.at < from || this.at > to) {
      this.spaces = { from: this.at, to: skipSpaces(this.text, this.at) };
    }
    return this.spaces.to;
  }
}
