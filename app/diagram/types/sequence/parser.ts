import { readAccStatement } from '../../kit/reading/acc-statements';
import { TokenReader, type TokenLanguage } from '../../kit/reading/token-reader';
import { lexSequence } from './lexer';
import type { FrameKind, NotePlacement, SequenceModel, SequenceStatement } from './model';
import { parseBoxData, parseMessage, type MessageText } from './texts';
import { messageLines, token, tokenNames } from './tokens';

const language: TokenLanguage = { type: 'sequence', names: tokenNames, invalid: token.INVALID };

const frames: ReadonlyMap<number, FrameKind> = new Map([
  [token.loop, 'loop'],
  [token.rect, 'rect'],
  [token.opt, 'opt'],
  [token.alt, 'alt'],
  [token.par, 'par'],
  [token.par_over, 'par'],
  [token.critical, 'critical'],
  [token.break, 'break'],
]);

/** The words that begin another section, by the frame that they stand in. */
const sections: ReadonlyMap<number, FrameKind> = new Map([
  [token.else, 'alt'],
  [token.and, 'par'],
  [token.option, 'critical'],
]);

const notePlaces: ReadonlyMap<number, NotePlacement> = new Map([
  [token.left_of, 'left'],
  [token.right_of, 'right'],
  [token.over, 'over'],
]);

const dataKinds: ReadonlyMap<number, 'links' | 'properties' | 'details'> = new Map([
  [token.links, 'links'],
  [token.properties, 'properties'],
  [token.details, 'details'],
]);

const expected = {
  actorEnd: ['AS', 'NEWLINE'],
  arrow: [
    'SOLID_OPEN_ARROW',
    'DOTTED_OPEN_ARROW',
    'SOLID_ARROW',
    'DOTTED_ARROW',
    'SOLID_CROSS',
    'DOTTED_CROSS',
    'SOLID_POINT',
    'DOTTED_POINT',
  ],
  notePlace: ['over', 'left_of', 'right_of'],
  numbering: ['NEWLINE', 'NUM', 'off'],
  inBox: ['end', 'NEWLINE', 'participant', 'participant_actor', 'destroy'],
  created: ['participant', 'participant_actor', 'destroy'],
  frameEnd: ['end'],
  outside: ['NEWLINE', 'EOF'],
  statement: ['NEWLINE', 'ACTOR', 'participant', 'note', 'end'],
};

/** Fills the model; but for its titles and descriptions, only when the whole text reads. */
export function parseSequence(text: string, model: SequenceModel): void {
  for (const statement of new SequenceParser(text, model).read()) model.apply(statement);
}

class SequenceParser {
  private readonly reader: TokenReader;
  private readonly statements: SequenceStatement[] = [];
  /** What is still open, the innermost last. */
  private readonly open: (FrameKind | 'box')[] = [];

  constructor(
    text: string,
    private readonly model: SequenceModel,
  ) {
    this.reader = new TokenReader(lexSequence(text), language, text);
  }

  read(): readonly SequenceStatement[] {
    const { reader } = this;
    reader.skip(token.NEWLINE);
    reader.expect(token.SD);
    while (reader.kind !== token.$end) this.readStatement();
    if (this.open.length > 0) reader.fail(expected.frameEnd);
    return this.statements;
  }

  private readStatement(): void {
    const { reader } = this;
    if (reader.accept(token.NEWLINE) || reader.accept(token.stray)) return;
    if (reader.kind === token.end) {
      this.closeFrame();
    } else if (this.open.at(-1) === 'box') {
      if (!this.readActor('actor')) reader.fail(expected.inBox);
    } else if (
      !this.readActor('actor') &&
      !this.readText() &&
      !this.readFrame() &&
      !this.readNumbering() &&
      !this.readNote() &&
      !this.readActivation() &&
      !this.readActorData() &&
      !this.readMessage()
    ) {
      reader.fail(expected.statement);
    }
  }

  /** "participant", "actor" or "destroy"; a "create" before them makes all of them create the actor. */
  private readActor(kind: 'actor' | 'create'): boolean {
    const { reader } = this;
    if (kind === 'actor' && this.open.at(-1) !== 'box' && reader.accept(token.create)) {
      return this.readActor('create') || reader.fail(expected.created);
    }
    if (reader.accept(token.destroy)) {
      const actor = this.readName();
      this.statements.push({ kind: kind === 'create' ? kind : 'destroy', actor });
      reader.expect(token.NEWLINE);
      return true;
    }
    const draw = reader.kind === token.participant ? 'participant' : 'actor';
    if (!reader.accept(token.participant) && !reader.accept(token.participant_actor)) return false;
    const actor = this.readName();
    let config: string | undefined;
    if (reader.accept(token.CONFIG_START)) {
      // Its first line keeps the indentation that it shares with the others.
      config = reader
        .expect(token.CONFIG_CONTENT)
        .replace(/^\s*\n/, '')
        .trimEnd();
      reader.expect(token.CONFIG_END);
    }
    let description: MessageText | undefined;
    if (reader.accept(token.AS)) {
      description = parseMessage(reader.expect(token.restOfLine));
      reader.expect(token.NEWLINE);
    } else if (!reader.accept(token.NEWLINE)) {
      reader.fail(expected.actorEnd);
    }
    this.statements.push({ kind, actor, draw, config, description });
    return true;
  }

  private readName(): string {
    return this.reader.kind === token.link ? this.reader.take() : this.reader.expect(token.ACTOR);
  }

  /** A name in a statement that makes the actor when there is none yet. */
  private mention(): string {
    const actor = this.readName();
    this.statements.push({ kind: 'actor', actor });
    return actor;
  }

  /** The text behind the colon and the end of the statement. */
  private readMessageText(): MessageText {
    const text = this.reader.expect(token.TXT);
    this.reader.expect(token.NEWLINE);
    return parseMessage(text.slice(1));
  }

  private readText(): boolean {
    const { reader, model } = this;
    if (reader.kind === token.title) {
      model.title = reader.take().slice('title '.length);
    } else if (reader.kind === token.legacy_title) {
      model.title = reader.take().slice('title: '.length);
    } else {
      return readAccStatement(reader, model, token.acc_title);
    }
    return true;
  }

  private readFrame(): boolean {
    const { reader, statements } = this;
    if (reader.accept(token.box)) {
      statements.push({ kind: 'box', data: parseBoxData(reader.expect(token.restOfLine)) });
      this.open.push('box');
      return true;
    }
    const frame = frames.get(reader.kind);
    const sectionOf = sections.get(reader.kind);
    if (!frame && !sectionOf) return false;
    if (sectionOf && sectionOf !== this.open.at(-1)) reader.fail(expected.frameEnd);
    reader.take();
    const { text } = parseMessage(reader.expect(token.restOfLine));
    if (frame) {
      this.open.push(frame);
      statements.push({ kind: 'frame', frame, text });
    } else {
      statements.push({ kind: 'section', text });
    }
    return true;
  }

  private closeFrame(): void {
    const closed = this.open.pop();
    if (!closed) this.reader.fail(expected.outside);
    this.reader.take();
    this.statements.push({ kind: closed === 'box' ? 'boxEnd' : 'frameEnd' });
  }

  private readNumbering(): boolean {
    const { reader } = this;
    if (!reader.accept(token.autonumber)) return false;
    const isVisible = !reader.accept(token.off);
    const readNumber = () =>
      isVisible && reader.kind === token.NUM ? Number(reader.take()) : undefined;
    const start = readNumber();
    const step = readNumber() ?? 1;
    if (!reader.accept(token.NEWLINE)) reader.fail(expected.numbering);
    this.statements.push({ kind: 'numbering', start, step, isVisible });
    return true;
  }

  private readNote(): boolean {
    const { reader } = this;
    if (!reader.accept(token.note)) return false;
    const placement = notePlaces.get(reader.kind) ?? reader.fail(expected.notePlace);
    reader.take();
    const from = this.mention();
    const to = placement === 'over' && reader.accept(token[',']) ? this.mention() : from;
    this.statements.push({ kind: 'note', from, to, placement, text: this.readMessageText() });
    return true;
  }

  private readActivation(): boolean {
    const { reader } = this;
    const kind = reader.kind === token.activate ? 'activate' : 'deactivate';
    if (!reader.accept(token.activate) && !reader.accept(token.deactivate)) return false;
    this.statements.push({ kind, actor: this.readName() });
    reader.expect(token.NEWLINE);
    return true;
  }

  private readActorData(): boolean {
    const { reader } = this;
    const next = reader.kindAfter(1);
    const isLink = reader.kind === token.link && (next === token.ACTOR || next === token.link);
    const kind = isLink ? 'link' : dataKinds.get(reader.kind);
    if (!kind) return false;
    reader.take();
    const actor = this.mention();
    this.statements.push({ kind, actor, text: this.readMessageText().text });
    return true;
  }

  private readMessage(): boolean {
    const { reader, statements } = this;
    if (reader.kind !== token.ACTOR && reader.kind !== token.link) return false;
    const from = this.mention();
    const joinsSender = reader.accept(token['()']);
    const line = messageLines.get(reader.kind) ?? reader.fail(expected.arrow);
    reader.take();
    const joinsReceiver = reader.accept(token['()']);
    const hasMark = joinsSender || joinsReceiver;
    const activates = !hasMark && reader.accept(token['+']);
    const deactivates = !hasMark && !activates && reader.accept(token['-']);
    const to = this.mention();
    const text = this.readMessageText();
    statements.push({ kind: 'message', from, to, line, joinsSender, joinsReceiver, text });
    if (joinsReceiver) statements.push({ kind: 'join', actor: to });
    if (joinsSender) statements.push({ kind: 'join', actor: from });
    if (activates) statements.push({ kind: 'activate', actor: to });
    if (deactivates) statements.push({ kind: 'deactivate', actor: from });
    return true;
  }
}
