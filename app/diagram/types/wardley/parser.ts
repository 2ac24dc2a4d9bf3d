import type { DocumentTexts } from '../../kit/reading/document-texts';
import {
  endStatement,
  kindsOf,
  readDocumentText,
  skipLineBreaks,
} from '../../kit/reading/table-grammar';
import { tokenizeByTable } from '../../kit/reading/table-tokenizer';
import { TokenCursor } from '../../kit/reading/token-cursor';
import { unquoteString } from '../../kit/reading/token-texts';
import type { WrittenPoint } from './coordinates';
import { wardleyTokens } from './lexer';
import type { MapPoint, Strategy } from './model';

const kindOf = kindsOf(wardleyTokens);

interface Named extends WrittenPoint {
  readonly name: string;
}

interface ComponentStatement extends Named {
  readonly labelOffset?: MapPoint | undefined;
  readonly strategy?: Strategy | undefined;
  readonly inertia: boolean;
}

export interface PipelineStatement {
  readonly parent: string;
  readonly components: readonly {
    readonly name: string;
    readonly evolution: number;
    readonly labelOffset?: MapPoint | undefined;
  }[];
}

export interface LinkStatement {
  readonly from: string;
  readonly to: string;
  /** The ports that stand at either end. */
  readonly fromPort?: string | undefined;
  readonly toPort?: string | undefined;
  readonly arrow: string;
  readonly label: string;
}

interface StageStatement {
  readonly name: string;
  readonly boundary?: number | undefined;
}

/** What a source says, by kinds and in its order. */
export interface MapStatements extends DocumentTexts {
  size: { readonly width?: number; readonly height?: number };
  stages: readonly StageStatement[];
  readonly anchors: Named[];
  readonly components: ComponentStatement[];
  readonly links: LinkStatement[];
  readonly evolves: { readonly component: string; readonly target: number }[];
  readonly pipelines: PipelineStatement[];
  readonly notes: (WrittenPoint & { readonly text: string })[];
  readonly annotationBoxes: WrittenPoint[];
  readonly annotations: (WrittenPoint & { readonly number: number; readonly text: string })[];
  readonly accelerators: Named[];
  readonly deaccelerators: Named[];
}

export function parseWardley(text: string): MapStatements {
  const tokens = tokenizeByTable(text, wardleyTokens, 'wardley');
  return new MapReader(new TokenCursor(tokens, wardleyTokens, 'wardley')).read();
}

class MapReader {
  private readonly map: MapStatements = {
    size: {},
    stages: [],
    anchors: [],
    components: [],
    links: [],
    evolves: [],
    pipelines: [],
    notes: [],
    annotationBoxes: [],
    annotations: [],
    accelerators: [],
    deaccelerators: [],
  };

  /** The statements that begin with a keyword. */
  private readonly readers: ReadonlyMap<string, () => void> = new Map([
    ['KW_SIZE', () => (this.map.size = this.readSize())],
    ['KW_EVOLUTION', () => (this.map.stages = this.readStages())],
    ['KW_ANCHOR', () => this.map.anchors.push(this.readNamed())],
    ['KW_COMPONENT', () => this.map.components.push(this.readComponent())],
    [
      'KW_EVOLVE',
      () => this.map.evolves.push({ component: this.readName(), target: this.readDecimal() }),
    ],
    ['KW_PIPELINE', () => this.map.pipelines.push(this.readPipeline())],
    [
      'KW_NOTE',
      () => {
        const text = unquoteString(this.cursor.expect(kindOf('STRING')));
        this.map.notes.push({ text, ...this.readPair() });
      },
    ],
    ['KW_ANNOTATIONS', () => this.map.annotationBoxes.push(this.readPair(true))],
    ['KW_ANNOTATION', () => this.map.annotations.push(this.readAnnotation())],
    ['KW_ACCELERATOR', () => this.map.accelerators.push(this.readNamed())],
    ['KW_DEACCELERATOR', () => this.map.deaccelerators.push(this.readNamed())],
  ]);

  constructor(private readonly cursor: TokenCursor) {}

  read(): MapStatements {
    const { cursor, map } = this;
    skipLineBreaks(cursor);
    cursor.expect(kindOf('KW_WARDLEY'));
    skipLineBreaks(cursor);
    while (cursor.kind >= 0) {
      if (!readDocumentText(cursor, map)) this.readStatement();
      endStatement(cursor);
    }
    return map;
  }

  private readStatement() {
    const { cursor, map } = this;
    const read = this.readers.get(cursor.name ?? '');
    if (read) {
      cursor.i++;
      read();
    } else if (this.isName()) map.links.push(this.readLink());
    else cursor.fail('a statement');
  }

  private takeIf(name: Parameters<typeof kindOf>[0]): string | undefined {
    return this.cursor.kind === kindOf(name) ? this.cursor.take() : undefined;
  }

  private isName() {
    return ['STRING', 'ID', 'NAME_WITH_SPACES'].includes(this.cursor.name ?? '');
  }

  private readName(): string {
    const { cursor } = this;
    if (!this.isName()) cursor.fail('a name');
    return cursor.name === 'STRING' ? unquoteString(cursor.take()) : cursor.take();
  }

  private readDecimal(): number {
    return Number(this.cursor.expect(kindOf('WARDLEY_NUMBER')));
  }

  private readWhole(): number {
    return Number(this.cursor.expect(kindOf('INT')));
  }

  /** "[0.7, 0.3]": how visible, and how far evolved. */
  private readPair(mayBeWhole = false): WrittenPoint {
    const { cursor } = this;
    const read = () =>
      mayBeWhole && cursor.kind === kindOf('INT') ? this.readWhole() : this.readDecimal();
    cursor.expect(kindOf('['));
    const visibility = read();
    cursor.expect(kindOf(','));
    const evolution = read();
    cursor.expect(kindOf(']'));
    return { visibility, evolution };
  }

  private readNamed(): Named {
    return { name: this.readName(), ...this.readPair() };
  }

  private readSize() {
    const { cursor } = this;
    cursor.expect(kindOf('['));
    const width = this.readWhole();
    cursor.expect(kindOf(','));
    const height = this.readWhole();
    cursor.expect(kindOf(']'));
    return { width, height };
  }

  private readStages(): readonly StageStatement[] {
    const { cursor } = this;
    const stages = [this.readStage()];
    do {
      cursor.expect(kindOf('ARROW'));
      stages.push(this.readStage());
    } while (cursor.kind === kindOf('ARROW'));
    return stages;
  }

  private readStage(): StageStatement {
    const name = this.readName().trim();
    const boundary = this.takeIf('@') === undefined ? undefined : this.readDecimal();
    const second = this.takeIf('/') === undefined ? '' : ` / ${this.readName().trim()}`;
    return { name: name + second, boundary };
  }

  private readComponent(): ComponentStatement {
    const { cursor } = this;
    const component = this.readNamed();
    const labelOffset = this.readLabelOffset();
    const next = cursor.kinds[cursor.i + 1];
    let strategy: Strategy | undefined;
    if (cursor.kind === kindOf('(') && next === kindOf('STRATEGY')) {
      cursor.i++;
      strategy = strategies.get(cursor.take());
      cursor.expect(kindOf(')'));
    }
    const isInBrackets = this.takeIf('(') !== undefined;
    const inertia = isInBrackets
      ? Boolean(cursor.expect(kindOf('KW_INERTIA')))
      : this.takeIf('KW_INERTIA') !== undefined;
    if (isInBrackets) cursor.expect(kindOf(')'));
    return { ...component, labelOffset, strategy, inertia };
  }

  /** "label [-12, 8]": how far right and below the component its label stands. */
  private readLabelOffset(): MapPoint | undefined {
    const { cursor } = this;
    if (this.takeIf('KW_LABEL') === undefined) return undefined;
    const read = () => (this.takeIf('-') === undefined ? 1 : -1) * this.readWhole();
    cursor.expect(kindOf('['));
    const x = read();
    cursor.expect(kindOf(','));
    const y = read();
    cursor.expect(kindOf(']'));
    return { x, y };
  }

  private readPipeline(): PipelineStatement {
    const { cursor } = this;
    const parent = this.readName();
    cursor.expect(kindOf('{'));
    cursor.expect(kindOf('NEWLINE'));
    skipLineBreaks(cursor);
    const components: PipelineStatement['components'][number][] = [];
    do {
      cursor.expect(kindOf('KW_COMPONENT'));
      const name = this.readName();
      cursor.expect(kindOf('['));
      const evolution = this.readDecimal();
      cursor.expect(kindOf(']'));
      components.push({ name, evolution, labelOffset: this.readLabelOffset() });
      endStatement(cursor);
    } while (cursor.kind === kindOf('KW_COMPONENT'));
    cursor.expect(kindOf('}'));
    return { parent, components };
  }

  private readAnnotation() {
    const { cursor } = this;
    const number = this.readWhole();
    cursor.expect(kindOf(','));
    const place = this.readPair(true);
    return { number, ...place, text: unquoteString(cursor.expect(kindOf('STRING'))) };
  }

  private readLink(): LinkStatement {
    const from = this.readName();
    const fromPort = this.takeIf('LINK_PORT');
    const arrow = this.takeIf('LINK_ARROW') ?? this.takeIf('ARROW') ?? '';
    const to = this.readName();
    const toPort = this.takeIf('LINK_PORT');
    const label = this.takeIf('LINK_LABEL')?.slice(1).trim() ?? '';
    return { from, fromPort, arrow, to, toPort, label };
  }
}

const strategies: ReadonlyMap<string, Strategy> = new Map(
  (['build', 'buy', 'outsource', 'market'] as const).map((strategy) => [strategy, strategy]),
);
