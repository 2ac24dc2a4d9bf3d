import { dataText, isDataMap, type DataMap, type DataValue } from '../../engine/config';
import { DravikError } from '../../engine/dravik-error';
import { readYaml } from '../../engine/yaml-reader';
import { isShapeName } from './shape-names';

/** The inside of "@{ … }": a block when it has several lines, else entries between commas. */
export const readDataText = (text: string): DataValue =>
  readYaml(text.includes('\n') ? `${text}\n` : `{\n${text}\n}`);

/**
 * What "@{ … }" says; nothing when it isn't a mapping. `subject` begins the message about data that doesn't read:
 * `Metadata of "A"`.
 */
export function readShapeData(text: string, subject: string, type: string): DataMap | undefined {
  let value: DataValue;
  try {
    value = readDataText(text);
  } catch (error) {
    if (!(error instanceof Error)) throw error;
    throw new DravikError(`${subject} is not valid YAML. ${error.message}`, 'syntax', { type });
  }
  return isDataMap(value) ? value : undefined;
}

/** An entry as text; nothing when it is missing, empty, 0 or false. */
export function dataEntry(data: DataMap, key: string): string | undefined {
  const value = data.get(key);
  return value ? dataText(value) : undefined;
}

/** The shape that the data names, if any. Fails for a name that is none. */
export function shapeIn(data: DataMap, type: string): string | undefined {
  const name = dataEntry(data, 'shape');
  if (name === undefined) return undefined;
  const isLowercase = name === name.toLowerCase() && !name.includes('_');
  if (isLowercase && isShapeName(name)) return name;
  const hint = isLowercase ? '' : ' Shape names should be lowercase.';
  throw new DravikError(`No such shape: ${name}.${hint}`, 'semantic', { type });
}
