import type { DataValue } from '../../engine/config';

/** Where a text stops being JSON, and what could have stood there. */
export class JsonFault extends Error {
  constructor(
    readonly offset: number,
    expected: string,
  ) {
    super(`${expected} expected`);
  }
}

const spaces = /[ \t\n\r]*/y;
const number = /-?(?:0|[1-9]\d*)(?:\.\d+)?(?:[eE][-+]?\d+)?/y;
/** As much of a text as is right. */
const textBeginning = /"(?:[^"\\\p{Cc}]|[\u007f-\u009f]|\\(?:["\\/bfnrt]|u[\da-fA-F]{4}))*/uy;

const words = new Map<string, DataValue>([
  ['true', true],
  ['false', false],
  ['null', null],
]);

/** Reads strict JSON. Its objects are maps, which keep their keys in the written order; of a repeated key the last value counts. */
export function readJson(text: string): DataValue {
  const reader = new JsonReader(text);
  const value = reader.readValue();
  if (reader.at < text.length) throw new JsonFault(reader.at, 'end of text');
  return value;
}

class JsonReader {
  at = 0;

  constructor(private readonly text: string) {
    this.take(spaces);
  }

  /** Passes a value and the blanks behind it. */
  readValue(): DataValue {
    const value = this.readBareValue();
    this.take(spaces);
    return value;
  }

  private readBareValue(): DataValue {
    const { text, at } = this;
    switch (text.charAt(at)) {
      case '{':
        return this.readObject();
      case '[':
        return this.readList();
      case '"':
        return this.readText();
    }
    const found = this.take(number);
    if (found) return Number(found);
    for (const [word, value] of words) {
      if (!text.startsWith(word.charAt(0), at)) continue;
      const rest = Array.from(word).findIndex((char, index) => text.charAt(at + index) !== char);
      if (rest >= 0) throw new JsonFault(at + rest, word);
      this.at += word.length;
      return value;
    }
    throw new JsonFault(text.charAt(at) === '-' ? at + 1 : at, 'value');
  }

  private readObject(): DataValue {
    const entries = new Map<string, DataValue>();
    this.readItems('}', () => {
      if (this.text.charAt(this.at) !== '"') throw new JsonFault(this.at, 'key in quotes');
      const key = this.readText();
      this.take(spaces);
      this.expect(':');
      entries.set(key, this.readValue());
    });
    return entries;
  }

  private readList(): DataValue {
    const items: DataValue[] = [];
    this.readItems(']', () => items.push(this.readValue()));
    return items;
  }

  /** What stands between the current bracket and its `close`, separated by commas. */
  private readItems(close: string, readItem: () => void) {
    this.at++;
    this.take(spaces);
    if (this.text.charAt(this.at) !== close) {
      readItem();
      while (this.text.charAt(this.at) === ',') {
        this.expect(',');
        readItem();
      }
    }
    if (this.text.charAt(this.at) !== close) throw new JsonFault(this.at, `"," or "${close}"`);
    this.at++;
  }

  private expect(sign: string) {
    if (this.text.charAt(this.at) !== sign) throw new JsonFault(this.at, `"${sign}"`);
    this.at++;
    this.take(spaces);
  }

  private readText(): string {
    const start = this.at;
    this.take(textBeginning);
    if (this.text.charAt(this.at) !== '"') {
      throw new JsonFault(this.at + this.escapeFault(), 'end of the quoted text');
    }
    this.at++;
    return String(JSON.parse(this.text.slice(start, this.at)));
  }

  /** How far behind its backslash an escape is wrong. */
  private escapeFault(): number {
    const [right = ''] =
      /^\\(?:u[\da-fA-F]{0,3})?/.exec(this.text.slice(this.at, this.at + 5)) ?? [];
    return right.length;
  }

  private take(pattern: RegExp): string {
    pattern.lastIndex = this.at;
    const [found = ''] = pattern.exec(this.text) ?? [];
    this.at += found.length;
    return found;
  }
}
