import { feelingPastText } from '../heart/feeling-words';
import { relativeDayLabel } from '../words/day-phrases';
import type { MemoryRecord } from './memory-record';

/** A memory as a prompt tells it, with its day and how it felt. */
export function memoryLine({ kind, text, on, felt }: MemoryRecord, now: number): string {
  const feeling = felt ? feelingPastText(felt) : '';
  const end = feeling === '' ? '' : ` (그때 ${feeling})`;
  if (on === undefined || (kind !== 'episode' && kind !== 'plan')) return text + end;
  const day = relativeDayLabel(on, now);
  return kind === 'episode'
    ? `(${day}에 나눈 이야기) ${text}${end}`
    : `${text} (그날: ${day})${end}`;
}
