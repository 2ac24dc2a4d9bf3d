const initials = 'ㄱㄲㄴㄷㄸㄹㅁㅂㅃㅅㅆㅇㅈㅉㅊㅋㅌㅍㅎ';
const vowels = 'ㅏ ㅐ ㅑ ㅒ ㅓ ㅔ ㅕ ㅖ ㅗ ㅗㅏ ㅗㅐ ㅗㅣ ㅛ ㅜ ㅜㅓ ㅜㅔ ㅜㅣ ㅠ ㅡ ㅡㅣ ㅣ'.split(
  ' ',
);
const finals =
  ' ㄱ ㄲ ㄱㅅ ㄴ ㄴㅈ ㄴㅎ ㄷ ㄹ ㄹㄱ ㄹㅁ ㄹㅂ ㄹㅅ ㄹㅌ ㄹㅍ ㄹㅎ ㅁ ㅂ ㅂㅅ ㅅ ㅆ ㅇ ㅈ ㅊ ㅋ ㅌ ㅍ ㅎ'.split(
    ' ',
  );

/** A text as the letters that are typed for it, one after the other: "값" is "ㄱㅏㅂㅅ". */
function typedLetters(text: string): string {
  return text
    .normalize()
    .toLowerCase()
    .replace(/[가-힣]/g, (syllable) => {
      const index = syllable.charCodeAt(0) - 0xac00;
      const [vowel, final] = [Math.floor(index / 28) % 21, index % 28];
      return [initials[Math.floor(index / 588)], vowels[vowel], finals[final]].join('');
    });
}

/**
 * Where a name holds what was typed so far, -1 when it doesn't. A syllable that is still being composed
 * counts by its letters: on the way to "높음" stand "ㄴ", "노" and "높", on that to "가나" stands "간".
 */
export function findTyped(name: string, typed: string): number {
  const wanted = typedLetters(typed);
  if (!typedLetters(name).includes(wanted)) return -1;
  const letters = Array.from(name.normalize(), typedLetters);
  return letters.findIndex((_, at) => letters.slice(at).join('').startsWith(wanted));
}
