import { DravikError } from '../../engine/dravik-error';
import { sourcePosition } from '../../engine/positions';
import type { EmBox, EmKind, EmLane, EmRelation, EventModelDiagram } from './model';
import type { EventModelStatements, FrameStatement } from './parser';

interface LaneGroup {
  /** The index of its lane without a namespace; those with one follow it. */
  readonly base: number;
  readonly label: string;
  /** Begins the labels of lanes with a namespace. */
  readonly prefix: string;
}

const triggers: LaneGroup = { base: 0, label: 'UI/Automation', prefix: 'UI/A: ' };
const states: LaneGroup = { base: 100, label: 'Command/Read Model', prefix: 'C/RM: ' };
const streams: LaneGroup = { base: 200, label: 'Events', prefix: 'Stream: ' };

const groups: Readonly<Record<EmKind, LaneGroup>> = {
  ui: triggers,
  processor: triggers,
  command: states,
  readmodel: states,
  event: streams,
};

/** Puts the frames into their lanes and finds out what leads to what. `source` is the parsed text. */
export function buildEventModel(
  statements: EventModelStatements,
  source: string,
  title: string | undefined,
): EventModelDiagram {
  const { frames, data, notes, specifications, accTitle, accDescr } = statements;
  checkIds(frames, source);
  const findLane = laneFinder();
  const boxes: EmBox[] = [];
  const relations: EmRelation[] = [];
  for (const frame of frames) {
    const { id, kind, name, isReset, sources, reference = '' } = frame;
    // Of longer names no part is a namespace.
    const [namespace, ownName = ''] = name.length === 2 ? name : [undefined, name.join('.')];
    const box: EmBox = {
      id,
      kind,
      name: ownName,
      isReset,
      lane: findLane(groups[kind], namespace),
      data: dedentData(data.get(reference) ?? frame.data),
    };
    const before = boxes.at(-1);
    boxes.push(box);
    if (sources.length > 0) {
      const named = new Set(sources);
      for (const other of boxes) {
        if (named.has(other.id)) relations.push({ source: other, target: box });
      }
    } else if (before && !isReset) {
      const other = boxes.findLast(({ lane }) => lane !== box.lane);
      if (other) relations.push({ source: other, target: box });
    }
  }
  return {
    title: statements.title || title,
    accTitle,
    accDescr,
    boxes,
    lanes: Array.from(new Set(boxes.map(({ lane }) => lane))).sort(
      (one, other) => one.index - other.index,
    ),
    relations,
    notes: notes.map(({ frame, text }) => ({ frame, text: dedentData(text) })),
    specifications,
  };
}

function checkIds(frames: readonly FrameStatement[], source: string) {
  const ids = new Set<string>();
  for (const { id, offset } of frames) {
    if (ids.has(id)) {
      const position = sourcePosition(source, offset);
      const message = `Duplicate event modeling frame ID "${id}" on line ${position.line}`;
      throw new DravikError(message, 'semantic', { type: 'eventmodeling', line: position.line });
    }
    ids.add(id);
  }
}

/** Finds the lane of a group and a namespace, or begins it. */
function laneFinder() {
  const lanes = new Map<string, EmLane>();
  const counts = new Map<LaneGroup, number>();
  return (group: LaneGroup, namespace: string | undefined): EmLane => {
    const key = `${group.base} ${namespace ?? ''}`;
    const known = lanes.get(key);
    if (known) return known;
    const count = counts.get(group) ?? 0;
    if (namespace !== undefined) counts.set(group, count + 1);
    const lane =
      namespace === undefined
        ? { index: group.base, label: group.label }
        : { index: group.base + count + 1, label: group.prefix + namespace };
    lanes.set(key, lane);
    return lane;
  };
}

/** What stands between the braces or quotes, without the indentation that all lines share. */
export function dedentData(written: string): string {
  const open = written.indexOf('{');
  const close = written.lastIndexOf('}');
  const inner =
    open < 0 ? written.slice(1, -1) : close > open ? written.slice(open + 1, close) : '';
  const lines = inner.replaceAll('\r', '').split('\n');
  const isWritten = (line: string) => line.trim() !== '';
  const first = lines.findIndex(isWritten);
  if (first < 0) return '';
  const shown = lines.slice(first, lines.findLastIndex(isWritten) + 1);
  const indent = shown.reduce(
    (least, line) => (isWritten(line) ? Math.min(least, line.search(/\S/)) : least),
    Infinity,
  );
  return shown.map((line) => line.slice(indent).trimEnd()).join('\n');
}
