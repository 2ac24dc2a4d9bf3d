export const foldSpaces = (text: string): string => text.replace(/\s+/g, ' ').trim();

/** How long a text is without its spaces. */
export const letterCount = (text: string): number => text.replace(/\s/g, '').length;
