import { restoreEntityEscapes } from '../../engine/entities';
import { isNameCode } from '../../kit/reading/unicode-letters';
import type { MetadataPair, NodeHead, NodeReference, SourceLabel } from './syntax';
import type { TokenWalk } from './token-walk';
import { labelKinds, nameKinds, type TokenKind } from './tokens';

const keyKinds = ['IDENTIFIER', 'PLAIN_STRING'] as const satisfies readonly TokenKind[];

const isKey = (kind: TokenKind) => kind === 'IDENTIFIER' || kind === 'PLAIN_STRING';

/** Names separated by commas. */
export function readNames(walk: TokenWalk): string[] {
  const names = [walk.expect('IDENTIFIER')];
  while (walk.accept('COMMA')) names.push(walk.expect('IDENTIFIER'));
  return names;
}

export function readClasses(walk: TokenWalk): readonly string[] {
  return walk.accept('CLASS_SEPARATOR') ? readNames(walk) : [];
}

/** A node where it is declared or mentioned: `user("회원")@{ business: true } <<admin>>:::hot`. */
export function readReference(walk: TokenWalk, isActor = false): NodeReference {
  const { shape, ...head } = readHead(walk, isActor);
  const hasMetadata = walk.kind === 'METADATA_START';
  const metadata = hasMetadata ? readMetadata(walk) : [];
  const stereotype = readStereotype(walk);
  const isExplicit = shape !== undefined || hasMetadata || stereotype !== undefined;
  return { ...head, shape, metadata, stereotype, classes: readClasses(walk), isExplicit };
}

/** The id and the label of a node, and which brackets stood around the label. */
export function readHead(
  walk: TokenWalk,
  isActor = false,
): NodeHead & Pick<NodeReference, 'shape'> {
  const { span } = walk;
  if (walk.expectOneOf(nameKinds) !== 'IDENTIFIER') {
    const inner = walk.kind === 'MARKDOWN_STRING' ? 2 : 1;
    const label = readString(walk);
    return {
      id: idFrom(label.text),
      label,
      generated: true,
      span: [span[0] + inner, span[1] - inner],
    };
  }
  const id = walk.take();
  const head = { id, span, generated: false };
  if (walk.accept('LPAREN')) {
    const label = readLabel(walk);
    walk.expect('RPAREN');
    return { ...head, label, shape: isActor ? undefined : 'ellipse' };
  }
  if (!isActor && walk.accept('LBRACKET')) {
    const label = readLabel(walk);
    walk.expect('RBRACKET');
    return { ...head, label, shape: 'rect' };
  }
  return { ...head, label: { text: id, type: 'text' } };
}

/** Letters of all scripts stay, or names in one without ASCII would all become the same. */
const idFrom = (label: string): string =>
  restoreEntityEscapes(label)
    .split('')
    .map((unit) => (isNameCode(unit.charCodeAt(0)) ? unit : '_'))
    .join('');

function readString(walk: TokenWalk): SourceLabel {
  const isMarkdown = walk.kind === 'MARKDOWN_STRING';
  const text = walk.take();
  return isMarkdown
    ? { text: text.slice(2, -2), type: 'markdown' }
    : { text: text.slice(1, -1), type: 'text' };
}

/** A quoted text, or words as they stand. */
export function readLabel(walk: TokenWalk): SourceLabel {
  if (walk.kind === 'PLAIN_STRING' || walk.kind === 'MARKDOWN_STRING') return readString(walk);
  if (!labelKinds.has(walk.kind)) {
    throw walk.noneOf(['PLAIN_STRING', 'MARKDOWN_STRING', 'LABEL_TEXT']);
  }
  const [start] = walk.span;
  while (labelKinds.has(walk.kind)) walk.take();
  return { text: walk.body.slice(start, walk.passedEnd), type: 'text' };
}

function readStereotype(walk: TokenWalk): string | undefined {
  if (!walk.accept('STEREOTYPE_START')) return undefined;
  const text = walk.expect('STEREOTYPE_TEXT').trim();
  walk.expect('STEREOTYPE_END');
  return text;
}

/** "@{ key: value, … }", with commas or line breaks between the pairs. */
export function readMetadata(walk: TokenWalk): readonly MetadataPair[] {
  walk.expect('METADATA_START');
  walk.skipLineBreaks();
  const pairs: MetadataPair[] = [];
  if (isKey(walk.kind)) pairs.push(readPair(walk));
  while (pairs.length > 0 && anotherPairFollows(walk)) {
    walk.skipLineBreaks();
    walk.accept('COMMA');
    walk.skipLineBreaks();
    pairs.push(readPair(walk));
  }
  walk.accept('COMMA');
  walk.skipLineBreaks();
  walk.expect('RBRACE');
  return pairs;
}

function anotherPairFollows(walk: TokenWalk): boolean {
  const [current, next, afterNext] = [walk.kind, walk.peek(1), walk.peek(2)];
  const mayGoOn = (kind: TokenKind) => isKey(kind) || (current === 'NEWLINE' && kind === 'COMMA');
  if (current !== 'COMMA' && current !== 'NEWLINE') return false;
  return mayGoOn(next) || (next === 'NEWLINE' && (afterNext === 'NEWLINE' || mayGoOn(afterNext)));
}

function readPair(walk: TokenWalk): MetadataPair {
  const { span } = walk;
  const isQuoted = walk.expectOneOf(keyKinds) === 'PLAIN_STRING';
  const key = readText(walk);
  walk.expect('COLON');
  const kind = walk.expectOneOf([...keyKinds, 'TRUE', 'FALSE']);
  const text = readText(walk);
  return {
    key,
    value: kind === 'TRUE' || (kind === 'FALSE' ? false : text),
    keySpan: isQuoted ? [span[0] + 1, span[1] - 1] : span,
  };
}

const readText = (walk: TokenWalk) =>
  walk.kind === 'PLAIN_STRING' ? readString(walk).text : walk.take();
