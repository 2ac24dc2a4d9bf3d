import { readLabel } from './references';
import { arrowTypes, type ArrowType, type RelationshipStatement, type SourceLabel } from './syntax';
import type { TokenWalk } from './token-walk';
import { arrowKinds, labelOrStringKinds, type TokenKind, type TokenSet } from './tokens';

type Arrow = Pick<RelationshipStatement, 'type' | 'arrowType' | 'label' | 'minlen'>;

/** What may close a label that began with "--", and the marker that each gives. */
const closers = new Map<TokenKind, ArrowType>([
  ['FORWARD_SOLID', arrowTypes.point],
  ['MARKERLESS_SOLID', arrowTypes.none],
  ['FORWARD_CIRCLE', arrowTypes.circle],
  ['FORWARD_CROSS', arrowTypes.cross],
]);
const closerKinds = [...closers.keys()];
const closerSet: TokenSet = new Set(closerKinds);
const plainLine: TokenSet = new Set<TokenKind>(['MARKERLESS_SOLID']);

/** An arrow with its label, if it has one: `-->`, `-- label --o`, `..> : include`. */
export function readArrow(walk: TokenWalk): Arrow {
  const kind = walk.expectOneOf(arrowKinds);
  const text = walk.take();
  switch (kind) {
    case 'DEPENDENCY_ARROW':
      return readDependency(walk);
    case 'GENERALIZATION':
      return { type: 'generalization', arrowType: arrowTypes.point, minlen: 1 };
    case 'FORWARD_SOLID':
      return association(arrowTypes.point, text);
    case 'FORWARD_CIRCLE':
      return association(arrowTypes.circle);
    case 'FORWARD_CROSS':
      return association(arrowTypes.cross);
    case 'BACKWARD_SOLID': {
      const labelled = text === '<--' ? readLabelledLine(walk) : undefined;
      return association(arrowTypes.pointBack, labelled?.line ?? text, labelled?.label);
    }
    case 'BACKWARD_CIRCLE':
      return association(arrowTypes.circleBack, '', readLabelledLine(walk)?.label);
    case 'BACKWARD_CROSS':
      return association(arrowTypes.crossBack, '', readLabelledLine(walk)?.label);
    case 'MARKERLESS_SOLID': {
      if (text !== '--' || !walk.reaches(closerSet, labelOrStringKinds)) {
        return association(arrowTypes.none, text);
      }
      const label = readLabel(walk);
      const closer = walk.expectOneOf(closerKinds);
      return association(closers.get(closer) ?? arrowTypes.none, walk.take(), label);
    }
  }
}

/** The longer a line is written, the more ranks lie between its ends. */
const association = (arrowType: ArrowType, line = '', label?: SourceLabel): Arrow => ({
  type: 'association',
  arrowType,
  label,
  minlen: Math.max(1, line.replace(/[^-]/g, '').length - 1),
});

/** The label between a marker at the source and a plain line. */
function readLabelledLine(walk: TokenWalk) {
  if (!walk.reaches(plainLine, labelOrStringKinds)) return undefined;
  const label = readLabel(walk);
  return { label, line: walk.expect('MARKERLESS_SOLID') };
}

function readDependency(walk: TokenWalk): Arrow {
  walk.expect('COLON');
  const type = walk.expectOneOf(['INCLUDE', 'EXTEND']) === 'INCLUDE' ? 'include' : 'extend';
  walk.take();
  return { type, arrowType: arrowTypes.point, label: { text: type, type: 'text' }, minlen: 1 };
}
