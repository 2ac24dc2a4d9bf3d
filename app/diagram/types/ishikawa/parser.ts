import { TokenReader } from '../../kit/reading/token-reader';
import { ishikawaToken as token, ishikawaTokenNames, lexIshikawa } from './lexer';
import { IshikawaModel } from './model';

const lineEnd = ['SPACELINE', 'NL', 'EOF'];
const lineEndKinds: readonly number[] = [token.SPACELINE, token.NL, token.EOF];

export function parseIshikawa(text: string, title: string | undefined): IshikawaModel {
  const model = new IshikawaModel(title);
  const language = { type: 'ishikawa', names: ishikawaTokenNames };
  const reader = new TokenReader(lexIshikawa(text), language, text);
  if (!reader.accept(token.ISHIKAWA)) reader.fail(['SPACELINE', 'ISHIKAWA']);
  reader.accept(token.NL);
  do {
    readLine(reader, model);
    reader.index++;
    reader.skip(token.NL, token.EOF);
  } while (reader.kind !== token.$end);
  return model;
}

/** Reads a line up to its end, which is left in place. */
function readLine(reader: TokenReader, model: IshikawaModel): void {
  const isIndented = reader.kind === token.SPACELIST;
  const level = isIndented ? reader.take().length : 0;
  const isText = reader.kind === token.TEXT;
  if (isText) model.addNode(level, reader.take().trim());
  else if (!isIndented && !reader.accept(token.SPACELINE)) {
    reader.fail(['SPACELINE', 'SPACELIST', 'TEXT']);
  }
  if (!lineEndKinds.includes(reader.kind)) {
    reader.fail(isIndented && !isText ? [...lineEnd, 'TEXT'] : lineEnd);
  }
}
