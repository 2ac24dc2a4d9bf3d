import type { Priority } from '~/grammar/line-marks';

import type { Offer, OfferSource } from './offers';
import { beginsWithDate } from './list-items';

interface QuestMark extends Pick<Offer, 'label' | 'group' | 'sign' | 'signClass'> {
  readonly edit: (line: string) => string;
}

const lineHead = /^([\s>]*)(?:((?:[-*+]|\d+[.)])[ \t]+)(\[[ xX/]\](?!\S))?)?/;
/** A line that only waits for its words. */
const emptyItem =
  /^[\s>]*(?:[-*+]|\d+[.)])(?:[ \t]*\[[ xX/]\])?(?:[ \t]*!(?:높음|보통|낮음))?[ \t]*$/;

/** Makes the line a quest. Without `mark` a box that is there stays as it is. */
function withBox(line: string, mark?: string): string {
  const [head = '', indent = '', marker = '- ', box] = lineHead.exec(line) ?? [];
  if (beginsWithDate(line)) return `- [${mark ?? ' '}] ${line}`;
  if (!box) return `${indent}${marker}[${mark ?? ' '}] ${line.slice(head.length)}`;
  return mark === undefined ? line : `${indent}${marker}[${mark}]${line.slice(head.length)}`;
}

function withPriority(line: string, priority: Priority | null): string {
  const plain = withBox(line).replace(/[ \t]+!(?:높음|보통|낮음)(?!\S)/g, '');
  return priority === null ? plain.trimEnd() : `${plain.trimEnd()} !${priority}`;
}

const status = (label: string, mark: string, signClass: string): QuestMark => ({
  label,
  group: '상태',
  signClass,
  edit: (line) => withBox(line, mark),
});

const priority = (label: Priority | '없음'): QuestMark => ({
  label,
  group: '중요도',
  sign: label === '없음' ? '' : '!',
  edit: (line) => withPriority(line, label === '없음' ? null : label),
});

const questMarks: readonly QuestMark[] = [
  status('미완료', ' ', 'vk-check'),
  status('진행 중', '/', 'vk-check is-half'),
  status('완료', 'x', 'vk-check is-on'),
  priority('높음'),
  priority('보통'),
  priority('낮음'),
  priority('없음'),
];

/** What stays of the line when the sign and what was typed after it are taken out. */
function withoutSign(before: string, after: string): string {
  const rest = after.trimStart();
  if (/^[\s>]*$/.test(before)) return before + rest;
  if (rest !== '') return `${before.trimEnd()} ${rest}`;
  return emptyItem.test(before) ? before : before.trimEnd();
}

/** "!" sets a quest's box and priority, and makes a quest of any other line. */
export const questMarkOffers: OfferSource = ({ line, sign, cursor }) =>
  questMarks.map(({ edit, ...mark }) => {
    const before = line.text.slice(0, sign - line.from);
    const edited = edit(withoutSign(before, line.text.slice(cursor - line.from)));
    const insert = emptyItem.test(edited) ? `${edited.trimEnd()} ` : edited;
    return { ...mark, from: line.from, to: line.to, insert };
  });
