import { DravikError } from '../../engine/dravik-error';

/** The declarations that an author gave a class. */
export interface StyleClass {
  readonly id: string;
  readonly styles: string[];
  /** Those that colour texts, which are applied after all others. */
  readonly textStyles: string[];
}

const mostCopies = 1_000_000;

/**
 * Copies style declarations. A short source can ask for names × declarations of them, so one parse or one build counts
 * them all and fails when they are too many.
 */
export class StyleCopies {
  private count = 0;

  /** `diagramName` begins the message: "Flowchart". */
  constructor(
    private readonly type: string,
    private readonly diagramName: string,
  ) {}

  copy(target: string[], declarations: readonly string[]): void {
    this.count += declarations.length;
    if (this.count > mostCopies) {
      const message = `${this.diagramName} applies too many style declarations.`;
      throw new DravikError(message, 'limit', { type: this.type });
    }
    for (const declaration of declarations) target.push(declaration);
  }
}

/** Adds declarations to the classes of these names, making those that are new. */
export function defineStyleClasses(
  classes: Map<string, StyleClass>,
  names: readonly string[],
  declarations: readonly string[],
  copies: StyleCopies,
): void {
  const textStyles = declarations
    .filter((declaration) => declaration.includes('color'))
    .map((declaration) => declaration.replace('fill', 'bgFill'));
  for (const id of names) {
    const known = classes.get(id);
    const styleClass = known ?? { id, styles: [], textStyles: [] };
    if (!known) classes.set(id, styleClass);
    copies.copy(styleClass.styles, declarations);
    copies.copy(styleClass.textStyles, textStyles);
  }
}

/** What the classes of these names declare, ready for `compileStyles`; names without a class are passed over. */
export function classDeclarations(
  classes: ReadonlyMap<string, StyleClass>,
  names: readonly string[],
  copies: StyleCopies,
): string[] {
  const declarations: string[] = [];
  for (const name of names) {
    const { styles = [], textStyles = [] } = classes.get(name) ?? {};
    copies.copy(declarations, styles);
    copies.copy(declarations, textStyles);
  }
  return declarations;
}
