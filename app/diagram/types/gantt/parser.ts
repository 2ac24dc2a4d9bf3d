import { configSection, type DiagramConfig } from '../../engine/config';
import { textOr } from '../../kit/keeping/type-settings';
import { readAccStatement } from '../../kit/reading/acc-statements';
import { TokenReader, type TokenLanguage } from '../../kit/reading/token-reader';
import { lexGantt } from './lexer';
import { addClick, addDayNames, addTask, newGanttModel, type GanttModel } from './model';
import { token, tokenNames } from './tokens';

const language: TokenLanguage = {
  type: 'gantt',
  // Errors have always called the end "1".
  names: ['1', ...tokenNames.slice(1)],
};

/** What may begin a statement, as errors list it. */
const statementNames = [
  'EOF',
  'SPACE',
  'NL',
  'weekday_monday',
  'weekday_tuesday',
  'weekday_wednesday',
  'weekday_thursday',
  'weekday_friday',
  'weekday_saturday',
  'weekday_sunday',
  'weekend_friday',
  'weekend_saturday',
  'dateFormat',
  'inclusiveEndDates',
  'topAxis',
  'axisFormat',
  'tickInterval',
  'excludes',
  'includes',
  'todayMarker',
  'title',
  'acc_title',
  'acc_descr',
  'acc_descr_multiline_value',
  'section',
  'taskTxt',
  'click',
];

const statementKinds: ReadonlySet<number> = new Set(
  tokenNames.flatMap((name, kind) => (statementNames.includes(name) ? [kind] : [])),
);

export function parseGantt(
  text: string,
  config: DiagramConfig,
  title: string | undefined,
): GanttModel {
  const model = newGanttModel();
  model.title = title;
  model.displayMode = textOr(configSection(config, 'gantt').get('displayMode'), '');
  const reader = new TokenReader(lexGantt(text), language, text);
  reader.expect(token.gantt);
  let continuations: readonly string[] = [];
  while (reader.kind !== token.$end) {
    if (!statementKinds.has(reader.kind)) reader.fail([...statementNames, ...continuations]);
    continuations = readStatement(reader, model);
  }
  return model;
}

/** Returns what could still follow in the same statement. */
function readStatement(reader: TokenReader, model: GanttModel): readonly string[] {
  if (readAccStatement(reader, model, token.acc_title)) return [];
  const { kind } = reader;
  const name = tokenNames[kind] ?? '';
  const text = reader.take();
  /** A setting's value stands behind its name and a blank. */
  const value = text.slice(name.length + 1);
  switch (kind) {
    case token.dateFormat:
      model.dateFormat = value.trim();
      break;
    case token.axisFormat:
      model.axisFormat = value;
      break;
    case token.tickInterval:
      model.tickInterval = value;
      break;
    case token.todayMarker:
      model.todayMarker = value;
      break;
    case token.includes:
      addDayNames(model.includes, value);
      break;
    case token.excludes:
      addDayNames(model.excludes, value);
      break;
    case token.inclusiveEndDates:
      model.inclusiveEndDates = true;
      break;
    case token.topAxis:
      model.topAxis = true;
      break;
    case token.weekend_friday:
    case token.weekend_saturday:
      model.weekend = name.slice('weekend_'.length);
      break;
    case token.title:
      model.title = value || model.title;
      break;
    case token.section:
      model.section = value;
      break;
    case token.taskTxt:
      // The data begin with a colon.
      addTask(model, text, reader.expect(token.taskData).slice(1));
      break;
    case token.click:
      return readClick(reader, model, text);
    default:
      if (name.startsWith('weekday_')) model.weekday = name.slice('weekday_'.length);
  }
  return [];
}

/** A callback, an address, or both. */
function readClick(reader: TokenReader, model: GanttModel, ids: string): readonly string[] {
  const { callbackname, callbackargs, href } = token;
  let url: string | undefined;
  let continuations: readonly string[];
  if (reader.accept(callbackname)) {
    const hasArguments = reader.accept(callbackargs);
    if (reader.kind === href) url = reader.take();
    continuations = url !== undefined ? [] : hasArguments ? ['href'] : ['callbackargs', 'href'];
  } else if (reader.kind === href) {
    url = reader.take();
    const hasCallback = reader.accept(callbackname);
    const hasArguments = hasCallback && reader.accept(callbackargs);
    continuations = hasArguments ? [] : [hasCallback ? 'callbackargs' : 'callbackname'];
  } else reader.fail(['callbackname', 'href']);
  addClick(model, ids, url);
  return continuations;
}
