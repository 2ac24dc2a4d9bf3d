import {
  endStatement,
  kindsOf,
  readDocumentText,
  skipLineBreaks,
} from '../../kit/reading/table-grammar';
import { tokenizeByTable } from '../../kit/reading/table-tokenizer';
import { TokenCursor } from '../../kit/reading/token-cursor';
import { unquoteString } from '../../kit/reading/token-texts';
import { architectureTokens } from './lexer';
import type {
  ArchitectureEdge,
  ArchitectureEnd,
  ArchitectureGroup,
  ArchitectureModel,
  ArchitectureNode,
  ArchitectureSide,
  LayoutHint,
} from './model';

const kindOf = kindsOf(architectureTokens);

/** Reads an architecture diagram's text into the model. Services may name groups that are written below them. */
export function parseArchitecture(text: string, model: ArchitectureModel): void {
  const tokens = tokenizeByTable(text, architectureTokens, 'architecture');
  const reader = new ArchitectureReader(
    new TokenCursor(tokens, architectureTokens, 'architecture'),
  );
  reader.readDocument(model);
  for (const group of reader.groups) model.addGroup(group);
  for (const service of reader.services) model.addNode(service);
  for (const junction of reader.junctions) model.addNode(junction);
  for (const edge of reader.edges) model.addEdge(edge);
  for (const hint of reader.layoutHints) model.addLayoutHint(hint);
}

class ArchitectureReader {
  readonly groups: ArchitectureGroup[] = [];
  readonly services: ArchitectureNode[] = [];
  readonly junctions: ArchitectureNode[] = [];
  readonly edges: ArchitectureEdge[] = [];
  readonly layoutHints: LayoutHint[] = [];

  constructor(private readonly cursor: TokenCursor) {}

  readDocument(model: ArchitectureModel): void {
    const { cursor } = this;
    const frontMatterTitle = model.title;
    skipLineBreaks(cursor);
    cursor.expect(kindOf('architecture-beta'));
    skipLineBreaks(cursor);
    while (cursor.kind >= 0) {
      if (!readDocumentText(cursor, model)) this.readStatement();
      endStatement(cursor);
    }
    model.title ||= frontMatterTitle;
  }

  private readStatement(): void {
    const { cursor } = this;
    switch (cursor.name ?? '') {
      case 'group':
        cursor.i++;
        this.groups.push({
          id: this.takeId(),
          icon: this.takeIcon(),
          title: this.takeTitle(),
          in: this.takeParent(),
        });
        break;
      case 'service': {
        cursor.i++;
        const id = this.takeId();
        const iconText = this.takeString();
        this.services.push({
          id,
          type: 'service',
          iconText,
          icon: iconText === undefined ? this.takeIcon() : undefined,
          title: this.takeTitle(),
          in: this.takeParent(),
        });
        break;
      }
      case 'junction':
        cursor.i++;
        this.junctions.push({ id: this.takeId(), type: 'junction', in: this.takeParent() });
        break;
      case 'align':
        cursor.i++;
        this.layoutHints.push(this.readLayoutHint());
        break;
      case 'ID':
        this.edges.push(this.readEdge());
        break;
      default:
        cursor.fail(
          'a group, a service, a junction, an edge, an alignment, a title, or a line break',
        );
    }
  }

  private takeId(): string {
    return this.cursor.expect(kindOf('ID'));
  }

  private takeString(): string | undefined {
    const { cursor } = this;
    return cursor.name === 'STRING' ? unquoteString(cursor.take()) : undefined;
  }

  private takeIcon(): string | undefined {
    const { cursor } = this;
    return cursor.name === 'ARCH_ICON' ? cursor.take().slice(1, -1) : undefined;
  }

  private takeTitle(): string | undefined {
    const { cursor } = this;
    return cursor.name === 'ARCH_TITLE' ? titleIn(cursor.take()) : undefined;
  }

  private takeParent(): string | undefined {
    return this.cursor.accept(kindOf('in')) ? this.takeId() : undefined;
  }

  private readLayoutHint(): LayoutHint {
    const { cursor } = this;
    const direction = cursor.name;
    if (direction !== 'row' && direction !== 'column') return cursor.fail("'row' or 'column'");
    cursor.i++;
    const members = [this.takeId(), this.takeId()];
    while (cursor.name === 'ID') members.push(cursor.take());
    return { direction, members };
  }

  /** "id{group}:R <- [text] -> L:id{group}" */
  private readEdge(): ArchitectureEdge {
    const { cursor } = this;
    const leftId = this.takeId();
    const leftGroup = cursor.accept(kindOf('ARROW_GROUP'));
    cursor.expect(kindOf(':'));
    const leftSide = this.takeSide();
    const leftInto = cursor.accept(kindOf('ARROW_INTO'));
    const title = this.readLine();
    const into = cursor.accept(kindOf('ARROW_INTO'));
    const side = this.takeSide();
    cursor.expect(kindOf(':'));
    const id = this.takeId();
    const right: ArchitectureEnd = { id, side, into, group: cursor.accept(kindOf('ARROW_GROUP')) };
    return { left: { id: leftId, side: leftSide, into: leftInto, group: leftGroup }, right, title };
  }

  private takeSide(): ArchitectureSide {
    return this.cursor.expect(kindOf('ARROW_DIRECTION')) as ArchitectureSide;
  }

  private readLine(): string | undefined {
    const { cursor } = this;
    if (cursor.accept(kindOf('--'))) return undefined;
    if (!cursor.accept(kindOf('-'))) cursor.fail("'--' or '-'");
    const title = titleIn(cursor.expect(kindOf('ARCH_TITLE')));
    cursor.expect(kindOf('-'));
    return title;
  }
}

/** The text between brackets, with quotes of its own or without. */
function titleIn(token: string): string {
  const text = token.slice(1, -1).trim();
  const [, quote = '', quoted = text] = /^(["'])(.*)\1$/s.exec(text) ?? [];
  return quote ? quoted.replaceAll(`\\${quote}`, quote).trim() : text;
}
