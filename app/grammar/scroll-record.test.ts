import { expect, it } from 'vitest';

import { indexNote } from './scroll-record';

it('reads everything out of a scroll', () => {
  const text = `---
tags: 하나, #둘 셋
tag: [하나, 넷]
상태: "진행"
---
글 #다섯 [[링크]] \`#코드\` #하나 a#b #12
  \`\`\`
#여섯
  \`\`\`
\`\`\`
#일곱
\`\`\`
- [ ] 할 일 %10-28 [ㄱ]
- [ ] 
- 약속 %10-29
? 물음
[\`a\`]: #class-a
[b]: #절 "제목"
[할 일]: #여덟 곧
`;
  const record = indexNote(text);
  expect(record).toMatchObject({
    targets: ['링크'],
    tags: ['하나', '둘', '셋', '넷', '다섯', '여섯', '여덟'],
    quests: [{ line: 12, title: '할 일 [ㄱ]' }],
    schedules: [{ line: 14, title: '약속' }],
    vesks: [{ line: 15, title: '물음' }],
    state: '진행',
  });
  expect([...record.props.keys()]).toEqual(['tags', 'tag', '상태']);
});

it('takes the state, but no properties, from the front matter of old notes', () => {
  const record = indexNote('---\nvesk: 1\ntags: a\n상태: 보관\n---\n');
  expect(record).toMatchObject({ state: '보관', tags: [] });
  expect(record.props.size).toBe(0);
});

it.each(['[[', '#', '# ', '1', '- ', ' ', '\t', '\n', '---\n', '>', '`', ' %1-1 ', ' @', 'a:'])(
  'reads a text made of %j in a time that grows as its length does',
  (piece) => {
    const read = (count: number) => {
      const started = performance.now();
      for (const start of ['', '---\n', '- [ ] ', '? ']) {
        indexNote(`${start}${piece.repeat(count)}x`);
      }
      return performance.now() - started;
    };
    let [few, many] = [Infinity, Infinity];
    // On a busy machine one run says little.
    for (let run = 0; run < 20 && !(many < 10 * few + 50); run++) {
      few = Math.min(few, read(20_000));
      many = Math.min(many, read(80_000));
    }
    expect(many).toBeLessThan(10 * few + 50);
  },
  0,
);
