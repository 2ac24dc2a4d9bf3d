import { isBlank, questBlockEnd, splitLines } from '~/grammar/lines';

import { insertLinesAt, replaceLines, type KnownLine } from './line-edits';

/** A quest's line with all that is indented below it, as it stands in the scroll. */
export type QuestBlock = readonly string[];

export type Side = 'before' | 'after';

const indentOf = (line: string): string => /^\s*/.exec(line)?.[0] ?? '';

/** The block's lines as deep as `indent`, their depths among each other kept. */
function indentBlock(block: QuestBlock, indent: string): QuestBlock {
  const own = indentOf(block[0] ?? '');
  return block.map((line) => {
    if (isBlank(line)) return '';
    return indent + (line.startsWith(own) ? line.slice(own.length) : line.trimStart());
  });
}

/** The block's lines as they stand beside another quest, as deep as that one. */
export const blockBeside = (raw: string, block: QuestBlock): QuestBlock =>
  indentBlock(block, indentOf(raw));

/** The block's lines as they stand at the left edge of a scroll. */
export const dedentBlock = (block: QuestBlock): QuestBlock => indentBlock(block, '');

/** A quest with its block out of the lines of a text. Null when its line is another one now. */
export const questBlock = (lines: readonly string[], { line, raw }: KnownLine): QuestBlock | null =>
  lines[line] === raw ? lines.slice(line, questBlockEnd(lines, line)) : null;

/** Takes a quest with its block out of a text. Null when its line is another one now. */
export function cutQuestBlock(
  text: string,
  quest: KnownLine,
): { readonly rest: string; readonly block: QuestBlock } | null {
  const block = questBlock(splitLines(text), quest);
  return block && { rest: replaceLines(text, quest.line, block.length, []), block };
}

/** Puts a block beside another quest, as deep as that one. Null when its line is another one now. */
export function insertBlockNear(
  text: string,
  { line, raw }: KnownLine,
  side: Side,
  block: QuestBlock,
): string | null {
  const lines = splitLines(text);
  if (lines[line] !== raw || block.length === 0) return null;
  const at = side === 'before' ? line : questBlockEnd(lines, line);
  return insertLinesAt(text, at, blockBeside(raw, block));
}

/**
 * Moves a quest with its block beside another one of the same text. Null when one of the lines is
 * another one now, or the target lies in the block itself.
 */
export function moveQuestBlock(
  text: string,
  source: KnownLine,
  target: KnownLine,
  side: Side,
  rewrite: (raw: string) => string = (raw) => raw,
): string | null {
  const cut = cutQuestBlock(text, source);
  if (!cut) return null;
  const { rest, block } = cut;
  const end = source.line + block.length;
  if (target.line >= source.line && target.line < end) return null;
  const line = target.line < end ? target.line : target.line - block.length;
  return insertBlockNear(rest, { line, raw: target.raw }, side, rewriteFirst(block, rewrite));
}

/** The block with its quest's own line changed. */
export const rewriteFirst = (
  [first, ...others]: QuestBlock,
  rewrite: (raw: string) => string,
): QuestBlock => (first === undefined ? [] : [rewrite(first), ...others]);
