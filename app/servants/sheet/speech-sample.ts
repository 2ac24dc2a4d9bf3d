const sample = [
  '# 말투 견본',
  '(누가 이렇게 말하면) → (이 캐릭터는 이렇게 답한다)',
  '- 오늘 뭐 했어? →',
  '- 이거 좀 도와줘 →',
  '- 심심하다 →',
  '- 고마워 → ',
].join('\n');

/** Whether a character text already shows how the servant talks. */
export const hasSpeechSample = (text: string): boolean =>
  /말투\s*견본|말투 예시|예시 대사|대사 예시|\[말투|#\s*말투/.test(text);

/** The text with lines in which the user can write how the servant answers. */
export function withSpeechSample(text: string): string {
  const written = text.trimEnd();
  return written === '' ? sample : `${written}\n\n${sample}`;
}
