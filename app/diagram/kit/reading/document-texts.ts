/** What a diagram says of itself beside its drawing. */
export interface DocumentTexts {
  title?: string | undefined;
  /** For those who don't see the drawing. */
  accTitle?: string | undefined;
  accDescr?: string | undefined;
}

export const cleanAccTitle = (text: string): string => text.trimStart();

/** Indentation and empty lines of a description belong to the source, not to the text. */
export const cleanAccDescription = (text: string): string => text.replace(/\n\s+/g, '\n');
