// All take a UTF-16 code unit, as `charCodeAt` gives it; NaN, past the end of a text, is none of them.

export const isSpaceCode = (code: number): boolean =>
  code < 128
    ? code === 32 || (code >= 9 && code <= 13)
    : code === 0xa0 ||
      code === 0x1680 ||
      (code >= 0x2000 && code <= 0x200a) ||
      code === 0x2028 ||
      code === 0x2029 ||
      code === 0x202f ||
      code === 0x205f ||
      code === 0x3000 ||
      code === 0xfeff;

/** A space or a tab. */
export const isBlankCode = (code: number): boolean => code === 32 || code === 9;

export const isNewlineCode = (code: number): boolean =>
  code === 10 || code === 13 || code === 0x2028 || code === 0x2029;

export const isDigitCode = (code: number): boolean => code >= 48 && code <= 57;

export const isAsciiLetterCode = (code: number): boolean =>
  (code >= 97 && code <= 122) || (code >= 65 && code <= 90);

export const isHexDigitCode = (code: number): boolean =>
  isDigitCode(code) || (code >= 97 && code <= 102) || (code >= 65 && code <= 70);

/** An ASCII letter, a digit or an underscore. */
export const isWordCode = (code: number): boolean =>
  isAsciiLetterCode(code) || isDigitCode(code) || code === 95;
