/** A prompt of sections, without the empty ones. */
export const joinSections = (sections: readonly string[]): string =>
  sections.filter((section) => section !== '').join('\n\n');

/** A section below its label, or "" when nothing stands in it. */
export const labelled = (label: string, lines: readonly string[]): string => {
  const shown = lines.filter((line) => line !== '');
  return shown.length > 0 ? [`[${label}]`, ...shown].join('\n') : '';
};
