import { DravikError } from '../../engine/dravik-error';
import { classDeclarations, StyleCopies } from '../../kit/keeping/style-classes';
import { cutParentCycles } from '../../layout/nesting';
import type { StateModel, StateRecord } from './model';
import { directionOf, type StateStatement, type StateTreeStatement, type StateType } from './tree';

export type StateKind =
  | 'state'
  | 'start'
  | 'end'
  | 'fork'
  | 'join'
  | 'choice'
  | 'composite'
  /** One of several parts of a composite state that go on at the same time. */
  | 'region'
  | 'note';

export interface StateNode {
  readonly id: string;
  readonly kind: StateKind;
  readonly label: string;
  /** What is written under the label. */
  readonly lines: readonly string[];
  readonly classes: readonly string[];
  /** The author's style declarations; later ones win. */
  readonly declarations: readonly string[];
  readonly record: StateRecord;
  /** The index of the composite state or region around it; -1 for none. */
  parent: number;
  /** The direction of what lies in it. */
  readonly direction: string;
  /** Nothing but regions lies in it. */
  readonly isParted: boolean;
  /** What a note explains. */
  readonly about: number;
}

export interface StateEdge {
  readonly id: string;
  readonly src: number;
  readonly dst: number;
  readonly label: string;
  /** It ties a note to its state. */
  readonly isNote: boolean;
}

export interface StateGraph {
  readonly nodes: readonly StateNode[];
  readonly edges: readonly StateEdge[];
}

/** A state as all its statements together describe it. */
interface Described {
  readonly id: string;
  readonly edge: 'start' | 'end' | undefined;
  type: StateType;
  readonly descriptions: string[];
  readonly classes: string[];
  parentId: string | undefined;
  direction: string | undefined;
  isParted: boolean;
  isRegion: boolean;
  /** The ids of its notes are made of this. */
  readonly about?: string;
}

interface Frame {
  readonly parentId: string | undefined;
  readonly rest: Iterator<StateTreeStatement, undefined>;
}

/** The nodes and edges that are drawn. */
export function toStateGraph(model: StateModel): StateGraph {
  return new GraphBuilder(model).build();
}

class GraphBuilder {
  private readonly states = new Map<string, Described>();
  private readonly links: {
    id: string;
    from: string;
    to: string;
    label: string;
    isNote: boolean;
  }[] = [];
  /** Counts transitions and notes. */
  private count = 0;
  private regions = 0;
  private readonly frames: Frame[] = [];

  constructor(private readonly model: StateModel) {}

  build(): StateGraph {
    this.enter(undefined, this.model.tree);
    for (let frame = this.frames.at(-1); frame; frame = this.frames.at(-1)) {
      const statement = frame.rest.next().value;
      if (statement) this.add(statement, frame.parentId);
      else this.frames.pop();
    }
    return this.finish();
  }

  private enter(parentId: string | undefined, body: readonly StateTreeStatement[]) {
    this.frames.push({ parentId, rest: body.values() });
  }

  private add(statement: StateTreeStatement, parentId: string | undefined) {
    if (statement.kind === 'state') {
      this.mention(statement, parentId, 'start');
    } else if (statement.kind === 'transition') {
      const from = this.mention(statement.from, parentId, 'start');
      const to = this.mention(statement.to, parentId, 'end');
      const id = `edge${this.count++}`;
      this.links.push({ id, from, to, label: statement.label, isNote: false });
    }
  }

  /** Returns the id; every composite state and region has a start and an end of its own. */
  private mention(
    { id: name, type, descriptions, body, note, classes }: StateStatement,
    parentId: string | undefined,
    edge: 'start' | 'end',
  ): string {
    const isEdge = name === '[*]';
    const id = isEdge ? `${parentId ?? 'root'}_${edge}` : name;
    const state = this.stateOf(id, isEdge ? edge : undefined);
    if (type !== 'default') state.type = type;
    state.descriptions.push(...descriptions);
    state.classes.push(...classes);
    state.parentId = parentId ?? state.parentId;
    if (note) this.addNote(id, note.text, note.isBefore);
    if (body) this.enterBody(state, body);
    return id;
  }

  private stateOf(id: string, edge: Described['edge'], about?: string): Described {
    let state = this.states.get(id);
    if (!state) {
      state = {
        id,
        edge,
        type: 'default',
        descriptions: [],
        classes: [],
        parentId: undefined,
        direction: undefined,
        isParted: false,
        isRegion: false,
        ...(about === undefined ? {} : { about }),
      };
      this.states.set(id, state);
    }
    return state;
  }

  private addNote(about: string, text: string, isBefore: boolean) {
    const note = this.stateOf(`${about}----note-${this.count++}`, undefined, about);
    note.descriptions.push(text);
    const [from, to] = isBefore ? [note.id, about] : [about, note.id];
    this.links.push({ id: `${from}-${to}`, from, to, label: '', isNote: true });
  }

  /** Statements that dividers part become regions, each with a direction of its own. */
  private enterBody(state: Described, body: readonly StateTreeStatement[]) {
    const parts: StateTreeStatement[][] = [[]];
    for (const statement of body) {
      if (statement.kind === 'divider') parts.push([]);
      else parts.at(-1)?.push(statement);
    }
    const filled = parts.filter((part) => part.length > 0);
    if (filled.length < 2) {
      state.direction ??= directionOf(body);
      this.enter(state.id, body);
      return;
    }
    state.direction ??= 'TB';
    state.isParted = true;
    const regions = filled.map((part) => {
      const region = this.stateOf(`divider-id-${++this.regions}`, undefined);
      region.isRegion = true;
      region.parentId = state.id;
      region.direction = directionOf(part);
      return { id: region.id, part };
    });
    for (const { id, part } of regions.reverse()) this.enter(id, part);
  }

  private finish(): StateGraph {
    const { styleClasses } = this.model;
    const copies = new StyleCopies('state', 'State diagram');
    const indices = new Map([...this.states.keys()].map((id, index) => [id, index]));
    const indexOf = (id = '') => indices.get(id) ?? -1;
    const nodes = Array.from(this.states.values(), (state): StateNode => {
      const { id, descriptions, parentId, direction = 'TB', isParted, about } = state;
      const kind = kindOf(state);
      const [label = id, ...lines] = descriptions;
      if (kind === 'composite' && lines.length > 0) {
        const message =
          'Group nodes can only have label. Remove the additional description for node ' +
          `[${id}]`;
        throw new DravikError(message, 'semantic', { type: 'state' });
      }
      const record = this.model.recordOf(id);
      const classes = [...state.classes, ...record.classes];
      const styled = kind === 'state' ? ['default', ...classes] : classes;
      const declarations = classDeclarations(styleClasses, styled, copies);
      copies.copy(declarations, record.styles);
      return {
        id,
        kind,
        label: kind === 'region' ? '' : label,
        lines,
        classes,
        declarations,
        record,
        parent: indexOf(parentId),
        direction,
        isParted,
        about: indexOf(about),
      };
    });
    for (const node of nodes) {
      // A note stands beside its state.
      if (node.about >= 0) node.parent = nodes[node.about]?.parent ?? -1;
    }
    cutParentCycles(nodes);
    const edges = this.links.map(({ id, from, to, label, isNote }) => ({
      id,
      src: indexOf(from),
      dst: indexOf(to),
      label,
      isNote,
    }));
    return { nodes, edges };
  }
}

/** Whoever describes a fork or a choice wants to read the description. */
function kindOf({ edge, type, direction, isRegion, about, descriptions }: Described): StateKind {
  if (about !== undefined) return 'note';
  if (isRegion) return 'region';
  if (direction !== undefined) return 'composite';
  if (descriptions.length > 0) return 'state';
  return type === 'default' ? (edge ?? 'state') : type;
}
