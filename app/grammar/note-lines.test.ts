import { describe, expect, it } from 'vitest';

import { insertAnswer, parseNoteLines } from './note-lines';

it('finds questions, facts and quotes, but no callouts', () => {
  const text = `- ? 언제 떠나나 #여행 @나
  - = 금요일
? 어디로

= 바다
?붙은 글
> 들은 말
>> 겹친 말
> [!note] 제목
> 설명
\`\`\`
? 코드
\`\`\`
> 코드 뒤의 말
> ? 묻는 말
? #태그
`;
  const notes = parseNoteLines(text);
  expect(notes.map(({ line, kind, title, answered }) => [line, kind, title, answered])).toEqual([
    [0, 'ask', '언제 떠나나', true],
    [1, 'fact', '금요일', false],
    [2, 'ask', '어디로', false],
    [4, 'fact', '바다', false],
    [6, 'heard', '들은 말', false],
    [13, 'heard', '코드 뒤의 말', false],
    [14, 'heard', '? 묻는 말', false],
  ]);
  expect(notes[0]).toMatchObject({ tags: ['여행'], by: '나', raw: '- ? 언제 떠나나 #여행 @나' });
});

describe('insertAnswer', () => {
  const answer = (text: string, words: string, by = '루나', now = text) => {
    const [question] = parseNoteLines(text);
    return question ? insertAnswer(now, question, words, by) : 'no question';
  };

  it.each([
    ['? 왜\n\n글', ' 그냥\n그래서 ', '? 왜\n  = 그냥 그래서 @루나\n\n글'],
    ['  1. ? 왜\r\n     속\r\n', '= 그냥', '  1. ? 왜\r\n     속\r\n    1. = 그냥 @루나\r\n'],
    ['? 왜', ' ??? ', null],
    ['? 왜\n  = 답', '그냥', null],
  ])('under %j', (text, words, expected) => {
    expect(answer(text, words)).toBe(expected);
  });

  it('refuses when the question reads otherwise today', () => {
    expect(answer('? 왜', '그냥', '', '? 왜요')).toBeNull();
    expect(answer('? 왜', '그냥', '', '')).toBeNull();
  });

  it('cuts long answers between characters and leaves off a name that is no mark', () => {
    expect(answer('? 왜', '🙂'.repeat(300), '루나 님')).toBe(`? 왜\n  = ${'🙂'.repeat(240)}`);
  });
});
