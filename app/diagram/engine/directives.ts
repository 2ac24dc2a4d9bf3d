import { deepMerge, isDataMap, toData, type DataValue, type DiagramConfig } from './config';
import { removeSpans, type Edit, type EditLayer } from './positions';

const opening = '%%{';
const closing = '}%%';
const directiveName = /\s*(\w+)\s*:?/y;

/**
 * Takes `%%{init: {…}}%%` and its kin out of the text and into the configuration. One that is never closed takes
 * the rest of the text with it; settings that don't read are dropped.
 */
export function applyDirectives(
  text: string,
  config: DiagramConfig,
  layers?: EditLayer[],
): { readonly text: string; readonly config: DiagramConfig } {
  const spans: Edit[] = [];
  let settings = config;
  for (let start = text.indexOf(opening); start >= 0;) {
    directiveName.lastIndex = start + opening.length;
    const name = directiveName.exec(text)?.[1];
    let next = start + opening.length;
    if (name) {
      const argumentStart = directiveName.lastIndex;
      const close = text.indexOf(closing, argumentStart);
      next = close < 0 ? text.length : close + closing.length;
      settings = applied(name, text.slice(argumentStart, close < 0 ? undefined : close), settings);
      spans.push([start, next, 0]);
    }
    start = text.indexOf(opening, next);
  }
  return { text: removeSpans(text, spans, layers), config: settings };
}

function applied(name: string, argument: string, config: DiagramConfig): DiagramConfig {
  if (name === 'wrap') return new Map(config).set('wrap', true);
  if (name !== 'init' && name !== 'initialize') return config;
  const settings = readSettings(argument);
  return isDataMap(settings) ? deepMerge(config, settings) : config;
}

function readSettings(argument: string): DataValue {
  try {
    const settings: unknown = JSON.parse(argument.replaceAll("'", '"'));
    return toData(settings);
  } catch (error) {
    if (error instanceof SyntaxError) return null;
    throw error;
  }
}
