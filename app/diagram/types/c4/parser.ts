import { TokenReader, type TokenLanguage } from '../../kit/reading/token-reader';
import { lexC4 } from './lexer';
import { macros, type Macro } from './macros';
import { C4Model, type Argument } from './model';
import { headerTokens, isMacro, token, tokenNames } from './tokens';

const language: TokenLanguage = { type: 'c4', names: tokenNames, invalid: token.INVALID };

const headers: ReadonlySet<number> = new Set(headerTokens.values());

const expected = {
  header: [
    'direction_tb',
    'direction_bt',
    'direction_rl',
    'direction_lr',
    'C4_CONTEXT',
    'C4_CONTAINER',
    'C4_COMPONENT',
    'C4_DYNAMIC',
    'C4_DEPLOYMENT',
  ],
  statement: [
    'title',
    'accDescription',
    'acc_title',
    'acc_descr',
    'acc_descr_multiline_value',
    'PERSON',
    'REL',
  ],
  argument: ['STR', 'STR_KEY', 'ATTRIBUTE', 'ATTRIBUTE_EMPTY'],
  boundaryStart: ['NEWLINE', 'LBRACE'],
  boundaryEnd: ['NEWLINE', 'RBRACE'],
  end: ['NEWLINE', 'EOF'],
};

/** What was read last; it decides what may follow. */
type Last = 'header' | 'line' | 'text' | 'macro' | 'boundary';

export function parseC4(text: string, title: string | undefined): C4Model {
  const model = new C4Model();
  model.title = title;
  new C4Parser(new TokenReader(lexC4(text), language, text), model).read();
  return model;
}

class C4Parser {
  constructor(
    private readonly reader: TokenReader,
    private readonly model: C4Model,
  ) {}

  read(): void {
    const { reader, model } = this;
    if (!headers.has(reader.kind)) reader.fail(expected.header);
    model.isDynamic = reader.accept(token.C4_DYNAMIC);
    if (!model.isDynamic) reader.take();
    reader.expect(token.NEWLINE);

    let depth = 0;
    let last: Last = 'header';
    for (;;) {
      const next = this.readStatement(last);
      if (next) {
        if (next === 'boundary') depth++;
        last = next;
      } else if (last === 'header' || last === 'boundary') {
        reader.fail(expected.statement);
      } else if (reader.accept(token.NEWLINE)) {
        last = 'line';
      } else if (depth === 0) {
        if (reader.kind !== token.EOF) reader.fail(expected.end);
        return;
      } else {
        if (!reader.accept(token.RBRACE)) reader.fail(expected.boundaryEnd);
        model.closeBoundary();
        depth--;
        last = 'macro';
      }
    }
  }

  /** Nothing where no statement begins, or none may begin. */
  private readStatement(last: Last): Last | undefined {
    const { reader } = this;
    if (last === 'macro') return undefined;
    if (isMacro(reader.kind)) {
      const macro = macros.get(reader.take());
      return macro && this.readMacro(macro);
    }
    return (last === 'header' || last === 'line') && this.readText() ? 'text' : undefined;
  }

  private readText(): boolean {
    const { reader, model } = this;
    if (reader.kind === token.title) {
      model.title = reader.take().slice('title '.length);
    } else if (reader.kind === token.accDescription) {
      model.setAccDescription(reader.take().slice('accDescription '.length));
    } else if (reader.accept(token.acc_title)) {
      model.title = reader.expect(token.acc_title_value).trim();
    } else if (reader.accept(token.acc_descr)) {
      model.setAccDescription(reader.expect(token.acc_descr_value).trim());
    } else if (reader.kind === token.acc_descr_multiline_value) {
      model.setAccDescription(reader.take().trim());
    } else {
      return false;
    }
    return true;
  }

  private readMacro(macro: Macro): Last {
    const { model } = this;
    const args = this.readArguments();
    switch (macro.family) {
      case 'shape':
        model.addShape(macro.kind, args);
        break;
      case 'boundary':
        this.enterBoundary();
        model.openBoundary(macro, args);
        return 'boundary';
      case 'rel':
        model.addRel(macro.type, macro.token === 'REL_INDEX' ? args.slice(1) : args);
        break;
      case 'elementStyle':
        model.styleElement(args);
        break;
      case 'relStyle':
        model.styleRel(args);
        break;
      case 'layout':
        model.setLayout(args);
        break;
    }
    return 'macro';
  }

  private readArguments(): readonly Argument[] {
    const { reader } = this;
    const args: Argument[] = [];
    for (;;) {
      if (reader.kind === token.STR) {
        args.push(reader.take().trim());
      } else if (reader.accept(token.ATTRIBUTE_EMPTY)) {
        args.push('');
      } else if (reader.kind === token.STR_KEY) {
        const key = reader.take().trim();
        args.push({ key, value: reader.expect(token.STR_VALUE).trim() });
      } else {
        if (args.length === 0) reader.fail(expected.argument);
        return args;
      }
    }
  }

  private enterBoundary(): void {
    const { reader } = this;
    const isOnNextLine = reader.accept(token.NEWLINE);
    if (!reader.accept(token.LBRACE)) reader.fail(expected.boundaryStart);
    if (!reader.accept(token.NEWLINE) && !isOnNextLine) reader.fail(expected.boundaryStart);
  }
}
