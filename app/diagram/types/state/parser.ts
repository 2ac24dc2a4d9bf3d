import { DravikError } from '../../engine/dravik-error';
import { makeParseError, sourcePosition } from '../../engine/positions';
import { readAccStatement } from '../../kit/reading/acc-statements';
import { TokenReader } from '../../kit/reading/token-reader';
import { lexStateDiagram } from './lexer';
import type { StateModel } from './model';
import { strayToken, token, tokenNames } from './tokens';
import type { StateStatement, StateTreeStatement, StateType } from './tree';

const directions: ReadonlyMap<number, string> = new Map([
  [token.direction_tb, 'TB'],
  [token.direction_bt, 'BT'],
  [token.direction_rl, 'RL'],
  [token.direction_lr, 'LR'],
]);

const pseudoTypes: ReadonlyMap<number, StateType> = new Map([
  [token.FORK, 'fork'],
  [token.JOIN, 'join'],
  [token.CHOICE, 'choice'],
]);

const statements = [
  'NL',
  'ID',
  'HIDE_EMPTY',
  'scale',
  'COMPOSIT_STATE',
  'STATE_DESCR',
  'FORK',
  'JOIN',
  'CHOICE',
  'CONCURRENT',
  'note',
  'acc_title',
  'acc_descr',
  'acc_descr_multiline_value',
  'CLICK',
  'classDef',
  'style',
  'class',
  'direction_tb',
  'direction_bt',
  'direction_rl',
  'direction_lr',
  'EDGE_STATE',
];

/** What may stand on the line of a name alone. */
const inFrontOfNames = new Set([token.NL, token.SD, token.STRUCT_START, token.STRUCT_STOP]);
const behindNames = new Set([token.NL, token.$end, token.STRUCT_STOP, token.INVALID, strayToken]);

/** A composite state whose end hasn't come yet. */
interface OpenState {
  readonly id: string;
  readonly descriptions: readonly string[];
  readonly classes: readonly string[];
  readonly body: StateTreeStatement[];
}

/** Reads a state diagram's text into the model. */
export function parseStateDiagram(text: string, model: StateModel): void {
  const tokens = lexStateDiagram(text);
  const language = { type: 'state', names: tokenNames, invalid: token.INVALID };
  const reader = new TokenReader(tokens, language, text);
  try {
    model.tree = new StateReader(reader, model, text).readDocument();
  } catch (error) {
    if (reader.kind !== token.INVALID || tokens.error === undefined) throw error;
    const position = sourcePosition(text, reader.place);
    throw new DravikError(tokens.error, 'syntax', { type: 'state', ...position });
  }
}

class StateReader {
  private readonly open: OpenState[] = [];
  private statements: StateTreeStatement[] = [];

  constructor(
    private readonly tokens: TokenReader,
    private readonly model: StateModel,
    private readonly text: string,
  ) {}

  readDocument(): readonly StateTreeStatement[] {
    const { tokens } = this;
    tokens.skip(token.NL);
    if (tokens.kind !== token.SD) tokens.fail(['NL', 'SD']);
    tokens.take();
    while (tokens.kind !== token.$end || this.open.length > 0) this.readStatement();
    return this.statements;
  }

  private readStatement(): void {
    const { tokens, model } = this;
    if (readAccStatement(tokens, model, token.acc_title)) return;
    const direction = directions.get(tokens.kind);
    const pseudoType = pseudoTypes.get(tokens.kind);
    if (direction !== undefined) {
      tokens.take();
      this.statements.push({ kind: 'direction', direction });
      return;
    }
    if (pseudoType) {
      this.statements.push({ ...stateOf(tokens.take()), type: pseudoType });
      return;
    }
    switch (tokens.kind) {
      case token.NL:
      case token.HIDE_EMPTY:
        tokens.take();
        break;
      case token.ID:
      case token.EDGE_STATE:
        this.readStateOrTransition();
        break;
      case token.scale:
        tokens.take();
        tokens.expect(token.WIDTH);
        break;
      case token.COMPOSIT_STATE: {
        const place = tokens.index;
        this.declareState(tokens.take(), []);
        if (tokens.kind === token.COMPOSIT_STATE) this.checkApart(place);
        break;
      }
      case token.STATE_DESCR:
        this.readDescribedState();
        break;
      case token.CONCURRENT:
        tokens.take();
        this.statements.push({ kind: 'divider' });
        break;
      case token.note:
        this.readNote();
        break;
      case token.CLICK:
        this.readClick();
        break;
      case token.classDef: {
        tokens.take();
        const isDefault = tokens.kind === token.DEFAULT_CLASSDEF_ID;
        const names = isDefault ? tokens.take() : tokens.expect(token.CLASSDEF_ID);
        model.defineStyleClass(names, tokens.expect(token.CLASSDEF_STYLEOPTS));
        break;
      }
      case token.style: {
        tokens.take();
        const names = tokens.expect(token.STYLE_IDS);
        model.setStyle(names, tokens.expect(token.STYLEDEF_STYLEOPTS));
        break;
      }
      case token.class: {
        tokens.take();
        const names = tokens.expect(token.CLASSENTITY_IDS);
        model.setCssClass(names, tokens.expect(token.STYLECLASS).trim());
        break;
      }
      case token.STRUCT_STOP:
        this.closeState();
        break;
      default:
        this.failAtStatement();
    }
  }

  private failAtStatement(): never {
    return this.tokens.fail([this.open.length > 0 ? 'STRUCT_STOP' : '$end', ...statements]);
  }

  /** A name, with the class that it gets. */
  private readReference(): StateStatement {
    const { tokens } = this;
    if (tokens.kind !== token.ID && tokens.kind !== token.EDGE_STATE) {
      tokens.fail(['ID', 'EDGE_STATE']);
    }
    const state = stateOf(tokens.take());
    if (!tokens.accept(token.STYLE_SEPARATOR)) return state;
    return { ...state, classes: [tokens.expect(token.ID).trim()] };
  }

  private readStateOrTransition(): void {
    const { tokens } = this;
    const place = tokens.index;
    const state = this.readReference();
    if (tokens.accept(token['-->'])) {
      const to = this.readReference();
      const label = tokens.kind === token.DESCR ? descriptionIn(tokens.take()) : '';
      this.statements.push({ kind: 'transition', from: state, to, label });
    } else if (tokens.kind === token.DESCR) {
      const description = descriptionIn(tokens.take());
      this.statements.push({ ...state, descriptions: description ? [description] : [] });
    } else {
      if (!inFrontOfNames.has(tokens.kindAfter(place - 1 - tokens.index))) {
        this.checkApart(place - 1);
      }
      if (!behindNames.has(tokens.kind)) this.checkApart(tokens.index - 1);
      this.statements.push(state);
    }
  }

  /** A name alone has its line for itself: two side by side were meant as one, with a blank. */
  private checkApart(index: number): void {
    const { starts, texts } = this.tokens.tokens;
    const [start = 0, next = 0] = [starts[index], starts[index + 1]];
    const between = this.text.slice(start, next);
    if (/[\n;]/.test(between)) return;
    const found = between + (texts[index + 1] ?? '').trim();
    const message = `State name must be a single word. Found: "${found}"`;
    throw makeParseError('state', this.text, next, message);
  }

  /** A state that is declared by the word "state", and may have a body. */
  private declareState(
    id: string,
    descriptions: readonly string[],
    classes: readonly string[] = [],
  ) {
    if (this.tokens.accept(token.STRUCT_START)) {
      this.open.push({ id: id.trim(), descriptions, classes, body: this.statements });
      this.statements = [];
    } else {
      this.statements.push({ ...stateOf(id), descriptions, classes });
    }
  }

  private closeState(): void {
    const state = this.open.pop();
    if (!state) this.failAtStatement();
    this.tokens.take();
    const { id, descriptions, classes, body } = state;
    body.push({ ...stateOf(id), descriptions, classes, body: this.statements });
    this.statements = body;
  }

  /** "A long text" as name: another line */
  private readDescribedState(): void {
    const { tokens } = this;
    const description = tokens.take().trim();
    tokens.expect(token.AS);
    const alias = tokens.expect(token.ID);
    const [name = '', className] = alias.split(':::');
    const [id = '', second] = name.split(':');
    const descriptions = second === undefined ? [description] : [description, second.trim()];
    this.declareState(id, descriptions, className === undefined ? [] : [className.trim()]);
  }

  /** A note without a state is read and forgotten. */
  private readNote(): void {
    const { tokens } = this;
    tokens.take();
    const isBefore = tokens.kind === token.left_of;
    if (isBefore || tokens.kind === token.right_of) {
      tokens.take();
      const state = stateOf(tokens.expect(token.ID));
      const text = tokens.expect(token.NOTE_TEXT);
      this.statements.push({ ...state, note: { text, isBefore } });
      return;
    }
    tokens.expect(token.NOTE_TEXT, ['left_of', 'right_of']);
    tokens.expect(token.AS);
    tokens.expect(token.ID);
  }

  private readClick(): void {
    const { tokens, model } = this;
    tokens.take();
    const { id } = this.readReference();
    const hasWord = tokens.accept(token.HREF);
    if (!hasWord && tokens.kind !== token.STRING) tokens.fail(['STRING', 'HREF']);
    const url = tokens.expect(token.STRING);
    const tooltip = hasWord ? '' : tokens.expect(token.STRING);
    tokens.expect(token.NL);
    model.setLink(id, withoutQuotes(url), withoutQuotes(tooltip));
  }
}

const stateOf = (id: string): StateStatement => ({
  kind: 'state',
  id: id.trim(),
  type: 'default',
  descriptions: [],
  classes: [],
});

const descriptionIn = (token: string) => token.replace(/^:/, '').trim();

const withoutQuotes = (text: string) => text.replace(/^"+|"+$/g, '');
