import { StyleCopies } from '../../kit/keeping/style-classes';
import type { DocumentTexts } from '../../kit/reading/document-texts';

/** A requirement, or an element that satisfies, verifies or traces some. */
export interface RequirementBox {
  readonly name: string;
  /** "Functional Requirement", "Element". */
  readonly kind: string;
  readonly isElement: boolean;
  /** The rows below its name: what they tell, and what they say. */
  readonly fields: readonly (readonly [key: string, value: string])[];
  readonly cssClasses: string[];
  readonly styles: string[];
}

interface RequirementRelation {
  /** "contains", "satisfies" and so on. */
  readonly kind: string;
  /** Names, which may have no box. */
  readonly start: string;
  readonly end: string;
}

interface StyleClass {
  readonly styles: string[];
  readonly boxes: Set<RequirementBox>;
}

/** What a requirement diagram says, and the rules by which its statements add up. Drawing it changes nothing here. */
export class RequirementModel implements DocumentTexts {
  title: string | undefined;
  accTitle: string | undefined;
  accDescr: string | undefined;
  direction = 'TB';
  readonly requirements = new Map<string, RequirementBox>();
  readonly elements = new Map<string, RequirementBox>();
  readonly relations: RequirementRelation[] = [];

  private readonly styleClasses = new Map<string, StyleClass>();
  private readonly copies = new StyleCopies('requirement', 'Requirement diagram');

  /** The first definition of a name stays. */
  addBox(name: string, kind: string, fields: RequirementBox['fields'], isElement: boolean): void {
    const boxes = isElement ? this.elements : this.requirements;
    if (boxes.has(name)) return;
    const box = { name, kind, isElement, fields, cssClasses: [], styles: [] };
    boxes.set(name, box);
    this.addClass(box, 'default');
  }

  /** A requirement comes before an element of the same name. */
  private box(name: string): RequirementBox | undefined {
    return this.requirements.get(name) ?? this.elements.get(name);
  }

  private addClass(box: RequirementBox, name: string): void {
    const { styles, boxes } = this.styleClass(name);
    this.copies.copy(box.cssClasses, [name]);
    boxes.add(box);
    this.copies.copy(box.styles, styles);
  }

  private styleClass(name: string): StyleClass {
    let styleClass = this.styleClasses.get(name);
    if (!styleClass) {
      styleClass = { styles: [], boxes: new Set() };
      this.styleClasses.set(name, styleClass);
    }
    return styleClass;
  }

  setCssClasses(names: readonly string[], cssClasses: readonly string[]): void {
    for (const name of names) {
      const box = this.box(name);
      if (box) for (const cssClass of cssClasses) this.addClass(box, cssClass);
    }
  }

  /** A definition also reaches the boxes that have the class already. */
  defineStyle(cssClasses: readonly string[], declarations: readonly string[]): void {
    for (const name of cssClasses) {
      const { styles, boxes } = this.styleClass(name);
      this.copies.copy(styles, declarations);
      for (const box of boxes) this.copies.copy(box.styles, declarations);
    }
  }

  /** Stops at the first name that has no box. */
  setStyle(names: readonly string[], declarations: readonly string[]): void {
    for (const name of names) {
      const box = this.box(name);
      if (!box) return;
      this.copies.copy(box.styles, declarations);
    }
  }
}
