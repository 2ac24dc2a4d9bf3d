import { expect, test } from 'vitest';

import { journalLines, journalSlice } from './journal-reading';

test('of a journal, the lines count that tell something', () => {
  const journal = `---
mood: good
---
# 오늘 있었던 일들
- [ ] 빨래를 돌리고 널기
- 둘레길을 오래 걸었다
1. 발이 조금 아팠지만 좋았다
> 바람이 차고 하늘이 맑았다
![[사진 한 장이 있다.png]]
[[어제 쓴 다른 글 하나]]
https://example.com/a/b/c
걸음:12,345걸음을 걸었다
짧은 말
3.1415926535 8979 숫자뿐`;
  expect(journalLines(journal)).toEqual([
    '둘레길을 오래 걸었다',
    '발이 조금 아팠지만 좋았다',
    '바람이 차고 하늘이 맑았다',
  ]);
});

test('a journal is read on from where it was left', () => {
  const morning = `아침에 일어나 창문을 열고 오래 서 있었다. 새가 울고 바람이 불어서 참 좋았다.`;
  const evening = '저녁에는 국을 끓여 먹고 나서 둘레길을 한 바퀴 천천히 걸었다. 달이 밝았다.';
  const first = journalSlice(`---\na: b\n---\n\n${morning}\n`, 0);
  expect(first).toEqual({ body: morning, upto: morning.length, isContinued: false });
  const upto = first?.upto ?? 0;
  expect(journalSlice(`${morning}\n조금 더.`, upto)).toBeNull();
  expect(journalSlice(`${morning}\n\n${evening}`, upto)).toEqual({
    body: evening,
    upto: `${morning}\n\n${evening}`.length,
    isContinued: true,
  });
  expect(journalSlice(evening, 500)?.isContinued).toBe(false);
  expect(journalSlice('가'.repeat(5_000), 0)?.upto).toBe(1_800);
});
