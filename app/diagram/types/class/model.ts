import { decodeEntities } from '../../engine/entities';
import type { DocumentTexts } from '../../kit/reading/document-texts';
import { defineStyleClasses, StyleCopies, type StyleClass } from '../../kit/keeping/style-classes';
import { sanitizeUrl } from '../../kit/keeping/url-cleaning';
import { readMember, type ClassMember } from './members';

export interface ClassNode {
  readonly id: string;
  /** What stands between the tildes of "Box~T~". */
  readonly generic: string;
  label: string;
  readonly cssClasses: string[];
  readonly annotations: string[];
  readonly attributes: ClassMember[];
  readonly methods: ClassMember[];
  /** The class's own style declarations, which come after those of its style classes. */
  readonly styles: string[];
  /** The id of the namespace around it. */
  parent?: string;
  tooltip?: string;
  /** A checked address. */
  link?: string | undefined;
  linkTarget?: string;
}

export type RelationEnd =
  | 'none'
  | 'aggregation'
  | 'extension'
  | 'composition'
  | 'dependency'
  | 'lollipop';

/** What a relation says about one of its ends. */
export interface RelationSide {
  /** The id of a class, or of an interface. */
  readonly id: string;
  readonly isInterface: boolean;
  readonly kind: RelationEnd;
  /** The text beside the end: "1..*". */
  readonly cardinality: string;
}

interface ClassRelation {
  readonly start: RelationSide;
  readonly end: RelationSide;
  readonly isDashed: boolean;
  readonly label: string;
}

export interface ClassNote {
  readonly id: string;
  readonly text: string;
  /** The class that it explains. */
  readonly about?: string | undefined;
  parent?: string;
}

interface ClassNamespace {
  /** All names on the way to it: "shop.orders". */
  readonly id: string;
  label: string;
  readonly parent: string | undefined;
  /** A block names it; otherwise it only stands in the name of another one. */
  isExplicit: boolean;
}

/** A name at the end of a lollipop. */
interface ClassInterface {
  readonly id: string;
  readonly label: string;
  readonly classId: string;
}

/** The part of a written name before its generic type, and that type. */
function splitGeneric(name: string): readonly [id: string, generic: string] {
  const tilde = name.indexOf('~');
  if (tilde < 1) return [name, ''];
  const end = name.indexOf('~', tilde + 1);
  return [name.slice(0, tilde), name.slice(tilde + 1, end < 0 ? undefined : end)];
}

/** What a class diagram says, and the rules by which its statements add up. Drawing it changes nothing here. */
export class ClassModel implements DocumentTexts {
  title: string | undefined;
  accTitle: string | undefined;
  accDescr: string | undefined;
  direction = 'TB';
  readonly classes = new Map<string, ClassNode>();
  readonly relations: ClassRelation[] = [];
  readonly notes: ClassNote[] = [];
  readonly interfaces: ClassInterface[] = [];
  readonly namespaces = new Map<string, ClassNamespace>();
  readonly styleClasses = new Map<string, StyleClass>();

  private readonly openNamespaces: string[] = [];
  private readonly tagged = new Map<string, Set<ClassNode>>();
  private readonly copies = new StyleCopies('class', 'Class diagram');

  /** Mentions a class, which is made the first time. */
  addClass(name: string): ClassNode {
    const [id, generic] = splitGeneric(name);
    let node = this.classes.get(id);
    if (!node) {
      node = {
        id,
        generic,
        label: id,
        cssClasses: [],
        annotations: [],
        attributes: [],
        methods: [],
        styles: [],
      };
      this.classes.set(id, node);
      this.tag(node, 'default');
    }
    return node;
  }

  private find(name: string): ClassNode | undefined {
    return this.classes.get(splitGeneric(name)[0]);
  }

  /** The existing classes of names that are separated by commas. */
  private named(names: string): readonly ClassNode[] {
    return names.split(',').flatMap((name) => this.find(name.trim()) ?? []);
  }

  private tag(node: ClassNode, cssClass: string): void {
    node.cssClasses.push(cssClass);
    const nodes = this.tagged.get(cssClass);
    if (nodes) nodes.add(node);
    else this.tagged.set(cssClass, new Set([node]));
  }

  /** "<<service>>" is an annotation. */
  addMember(name: string, line: string): void {
    const node = this.addClass(name);
    const text = line.trim();
    if (text.startsWith('<<') && text.endsWith('>>')) {
      node.annotations.push(text.slice(2, -2));
    } else if (text) {
      const member = readMember(text);
      (member.isMethod ? node.methods : node.attributes).push(member);
    }
  }

  /** A lollipop at only one end makes a name of that end: it belongs to the class at the other one. */
  addRelation(start: RelationSide, end: RelationSide, isDashed: boolean, label: string): void {
    const startsAtName = start.kind === 'lollipop' && end.kind === 'none';
    const endsAtName = end.kind === 'lollipop' && start.kind === 'none';
    const sideOf = (side: RelationSide, other: RelationSide, isInterface: boolean) => ({
      ...side,
      isInterface,
      id: isInterface ? this.addInterface(side.id, other.id) : this.addClass(side.id).id,
    });
    this.relations.push({
      start: sideOf(start, end, startsAtName),
      end: sideOf(end, start, endsAtName),
      isDashed,
      label,
    });
  }

  private addInterface(label: string, className: string): string {
    const id = `interface${this.interfaces.length}`;
    this.interfaces.push({ id, label, classId: splitGeneric(className)[0] });
    return id;
  }

  addNote(text: string, about?: string): ClassNote {
    const id = `note${this.notes.length}`;
    const note: ClassNote = { id, text, about: about && splitGeneric(about)[0] };
    this.notes.push(note);
    return note;
  }

  /** Opens a block. Every name on the way to it is a namespace, too. */
  openNamespace(name: string, label: string | undefined): void {
    const outer = this.openNamespaces.at(-1);
    const id = outer === undefined ? name : `${outer}.${name}`;
    this.openNamespaces.push(id);
    let parent = outer;
    let from = outer === undefined ? 0 : outer.length + 1;
    while (from <= id.length) {
      const dot = id.indexOf('.', from);
      const to = dot < 0 ? id.length : dot;
      const path = id.slice(0, to);
      if (!this.namespaces.has(path)) {
        const segment = id.slice(from, to);
        this.namespaces.set(path, { id: path, label: segment, parent, isExplicit: false });
      }
      parent = path;
      from = to + 1;
    }
    const namespace = this.namespaces.get(id);
    if (!namespace) return;
    namespace.isExplicit = true;
    namespace.label = label ?? namespace.label;
  }

  /** Closes the innermost block around these classes and notes. */
  closeNamespace(classes: readonly string[], notes: readonly ClassNote[]): void {
    const id = this.openNamespaces.pop();
    if (id === undefined) return;
    for (const member of [...classes.map((name) => this.find(name)), ...notes]) {
      if (member) member.parent = id;
    }
  }

  setCssClass(names: string, cssClasses: string): void {
    for (const node of this.named(names)) {
      for (const cssClass of cssClasses.split(/\s+/)) this.tag(node, cssClass);
    }
  }

  /** A definition also reaches the classes that have it already, over what was said about their style before. */
  defineStyle(names: readonly string[], declarations: readonly string[]): void {
    defineStyleClasses(this.styleClasses, names, declarations, this.copies);
    for (const name of names) {
      for (const node of this.tagged.get(name) ?? []) this.copies.copy(node.styles, declarations);
    }
  }

  setStyle(name: string, declarations: readonly string[]): void {
    const node = this.find(name);
    if (node) this.copies.copy(node.styles, declarations);
  }

  setTooltip(names: string, text: string): void {
    for (const node of this.named(names)) node.tooltip = text;
  }

  setLink(names: string, url: string, target = '_blank'): void {
    const address = decodeEntities(url).trim();
    for (const node of this.named(names)) {
      node.link = address ? sanitizeUrl(address) : undefined;
      node.linkTarget = target;
    }
    this.setCssClass(names, 'clickable');
  }
}
