/** The filled part of a group: edges inside it take an ink that reads on its fill. */
export interface FilledBox {
  readonly box: readonly [left: number, top: number, right: number, bottom: number];
  /** The `style` attribute of the fill, as `compileStyles` writes it. */
  readonly shape: string;
}
