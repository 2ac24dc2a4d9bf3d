import { expect, test } from 'vitest';

import { gistPrompt, parseGist } from './gist';
import type { TalkLine } from './talk-lines';

test.each([
  ['생각: {"뜻":" 지쳤다 ","핵심":"쉬라고 한다"} 끝', true, '- 지쳤다\n- 쉬라고 한다'],
  ['{"뜻":"지쳤다","핵심":"쉬라고 한다"}', false, '- 지쳤다'],
  [`{"뜻":"${'가'.repeat(300)}","핵심":3}`, true, `- ${'가'.repeat(200)}`],
  ['{"뜻":', true, ''],
])('%j sums up a message (with its point: %s)', (answer, point, gist) => {
  expect(parseGist(answer, { point })).toBe(gist);
});

test('a servant sums up the last words after six lines of real talk', () => {
  const said = Array.from({ length: 8 }, (_, at): TalkLine => ({
    id: `${at}`,
    role: at % 2 ? 'servant' : 'user',
    text: ` ${at} `,
    at,
  }));
  const unsaid = { id: 'x', role: 'servant', text: '아니', at: 9 } as const;
  const talk = [
    ...said,
    { ...unsaid, aside: true as const },
    { ...unsaid, status: 'failed' as const },
  ];
  const sections = gistPrompt('아리', talk, ' 응 ').split('\n\n');
  expect(sections.slice(1, 3)).toEqual([
    '[대화]\n사용자: 2\n아리: 3\n사용자: 4\n아리: 5\n사용자: 6\n아리: 7',
    '[마지막 말]\n사용자: 응',
  ]);
  expect(gistPrompt('아리', [], '응')).not.toContain('[대화]');
});
