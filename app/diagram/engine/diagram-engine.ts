import { configSection, isDataMap, toData, type DiagramConfig } from './config';
import { DravikError } from './dravik-error';
import { decodeEntities } from './entities';
import { guardNesting, withErrorContext } from './error-context';
import { forgetTextWidths } from './measuring';
import { createMountController, type MountController, type MountOptions } from './mount-controller';
import { paletteFor, withPalette } from './palette';
import { parseContext } from './positions';
import { makeSourceFinder, parserBody, preprocessSource } from './preparation';
import { withIcons, withMath } from './render-hooks';
import type {
  Detection,
  ParseOptions,
  RenderOptions,
  RenderResult,
  TypeModule,
} from './type-module';
import { createTypeRegistry, type TypeLoaders, type TypeRegistry } from './type-registry';
import { detectDiagram, typeLoaders } from './type-table';

const defaultLimit = 50_000;
const defaultMaxEdges = 5000;
const defaultOutputLimit = 4_000_000;

/** A parsed diagram, and how it came to be. */
interface ParseRecord extends Detection {
  readonly diagram: TypeModule;
  readonly model: object;
  readonly config: DiagramConfig;
}

/** Everything that a host does with diagrams. */
export function createDiagramEngine(loaders: TypeLoaders) {
  const types = createTypeRegistry(loaders);
  const records = new WeakMap<object, ParseRecord>();

  /** Reads a source into its type's model, to be drawn by `render`. */
  const parse = (text: string, options: ParseOptions = {}): object => {
    const record = guardNesting(() => runParse(types, text, options));
    const { model, mermaidType } = record;
    Object.defineProperty(model, 'mermaidType', { value: mermaidType, enumerable: true });
    records.set(model, record);
    return model;
  };

  /** Draws a source, or a model that `parse` returned: that one keeps the configuration of its parse. */
  const render = (
    input: string | object,
    options: RenderOptions & ParseOptions = {},
  ): RenderResult =>
    guardNesting(() => {
      const record =
        typeof input === 'string' ? runParse(types, input, options) : records.get(input);
      if (!record) {
        throw new TypeError('render() takes diagram text or a model that parse() returned.');
      }
      return draw(record, options);
    });

  /** Keeps a drawing of the source in the element; failures are shown there. */
  const mount = (
    element: HTMLElement,
    source: string,
    options: MountOptions = {},
  ): MountController => createMountController({ parse, render }, element, source, options);

  /** `mount`, after the type's code was fetched. Fails only when that can't be had. */
  const mountAsync = async (
    element: HTMLElement,
    source: string,
    options: MountOptions = {},
  ): Promise<MountController> => {
    await types.load(typeToLoad(source, options.limit));
    return mount(element, source, options);
  };

  return Object.freeze({
    DravikError,
    detectType,
    forgetTextWidths,
    load: types.load,
    mount,
    mountAsync,
    parse,
    register: types.register,
    registered: types.registered,
    render,
  });
}

export const diagramEngine = createDiagramEngine(typeLoaders);

/** The type that a source names, loaded or not. Fails when its front matter doesn't read. */
function detectType(text: string): string | null {
  return detectDiagram(preprocessSource(text).text)?.type ?? null;
}

/** None for a source that can't be drawn anyway: the controller says why. */
function typeToLoad(source: string, limit = defaultLimit): string | null {
  if (source.length > limit) return null;
  try {
    return detectType(source);
  } catch {
    return null;
  }
}

function runParse(types: TypeRegistry, source: string, options: ParseOptions): ParseRecord {
  const { limit = defaultLimit, maxEdges = defaultMaxEdges } = options;
  if (source.length > limit) {
    const message = `Diagram source is longer than the limit of ${limit} characters.`;
    throw new DravikError(message, 'limit');
  }
  const prepared = preprocessSource(source);
  const detection = detectDiagram(prepared.text);
  if (!detection) {
    throw new DravikError('No diagram type detected for the given text.', 'unsupported-diagram');
  }
  const diagram = types.get(detection.type);
  if (!diagram) {
    const message = `Diagram type "${detection.type}" is not supported yet.`;
    throw new DravikError(message, 'unsupported-diagram', detection);
  }
  const { title, lineOffset } = prepared;
  const config = overlaid(options.config, prepared.config);
  const keepComments = diagram.keepComments ?? false;
  const parsed = parserBody(prepared, keepComments);
  const context = { parsed, find: makeSourceFinder(source, keepComments) };
  const model = parseContext.run(context, () =>
    withErrorContext(detection, () =>
      diagram.parse(parsed, config, title, lineOffset, { maxEdges }),
    ),
  );
  return { ...detection, diagram, model, config };
}

/** The host's settings, with each section that the source sets in place of the host's. */
function overlaid(host: ParseOptions['config'], own: DiagramConfig): DiagramConfig {
  const settings = toData(host);
  return isDataMap(settings) ? new Map([...settings, ...own]) : own;
}

function draw(record: ParseRecord, options: RenderOptions): RenderResult {
  const { type, mermaidType, diagram, model, config } = record;
  const detection = { type, mermaidType };
  const { icons } = options;
  const used: RenderOptions = {
    ...options,
    responsive:
      options.responsive ??
      configSection(config, diagram.section ?? type).get('useMaxWidth') !== false,
    icons: icons && ((name) => icons(decodeEntities(name))),
  };
  const drawing = withErrorContext(detection, () =>
    withPalette(paletteFor(diagram, config), () =>
      withMath(diagram.math ? options.math : undefined, () =>
        withIcons(used.icons, () => diagram.render(model, config, used)),
      ),
    ),
  );
  const outputLimit = options.outputLimit ?? defaultOutputLimit;
  if (drawing.svg.length > outputLimit) {
    const message = `Diagram output is longer than the limit of ${outputLimit} characters.`;
    throw new DravikError(message, 'limit', detection);
  }
  const links = drawing.links.map((link) => ({ ...link, id: decodeEntities(link.id) }));
  return { ...detection, ...drawing, links };
}
