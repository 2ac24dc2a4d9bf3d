import { fontCompanions } from '~/workspace/look/fonts';

export interface FontOption {
  readonly family: string;
  readonly label: string;
  /** Of a font that comes with the application. */
  readonly note?: string | undefined;
}

const folded = (text: string): string => text.toLocaleLowerCase();

/** The fonts to choose from whose name holds the query; those that come with the application first. */
function candidates(query: string, installed: readonly string[]): readonly FontOption[] {
  const builtIn = fontCompanions.map(({ family, note }) => ({ family, label: family, note }));
  const others = installed.filter((family) => !builtIn.some((font) => font.family === family));
  return [...builtIn, ...others.map((family) => ({ family, label: family }))].filter(({ family }) =>
    folded(family).includes(folded(query)),
  );
}

const named = (options: readonly FontOption[], name: string): FontOption | undefined =>
  options.find(({ family }) => folded(family) === folded(name));

/** What the list offers for what was typed: without a query also the usual font, else also what was typed. */
export function fontOptions(
  typed: string,
  installed: readonly string[],
  usual: string,
): readonly FontOption[] {
  const query = typed.trim();
  const found = candidates(query, installed);
  if (query === '') return [{ family: '', label: `기본 (${usual})` }, ...found];
  if (named(found, query)) return found;
  return [...found, { family: query, label: `"${query}" 쓰기` }];
}

/** The family that Enter takes: the one typed in full, else the first one found, else what was typed. */
export function familyForEnter(typed: string, installed: readonly string[]): string | undefined {
  const query = typed.trim();
  if (query === '') return undefined;
  const found = candidates(query, installed);
  return (named(found, query) ?? found[0])?.family ?? query;
}
