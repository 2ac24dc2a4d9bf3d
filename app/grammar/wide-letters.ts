/** The text with digits, signs and Latin letters that are as wide as Korean ones ("３시") written as usual. */
export const withoutWideLetters = (text: string): string =>
  text.replaceAll(/[！-～]/g, (wide) => String.fromCharCode(wide.charCodeAt(0) - 0xfee0));
