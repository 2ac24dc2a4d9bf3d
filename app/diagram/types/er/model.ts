import { claimMembers, type GroupEntry } from '../../kit/keeping/group-members';
import { defineStyleClasses, StyleCopies, type StyleClass } from '../../kit/keeping/style-classes';
import type { DocumentTexts } from '../../kit/reading/document-texts';

/** A row of an entity's table. */
export interface ErAttribute {
  /** May hold tildes for generic types. */
  readonly type: string;
  readonly name: string;
  /** "PK", "FK", "UK", as written. */
  readonly keys: readonly string[];
  readonly comment: string;
}

export interface ErEntity {
  /** No entity, subgraph or relationship has the same. */
  readonly id: string;
  readonly name: string;
  /** What its table is called instead of the name. */
  alias: string;
  readonly attributes: ErAttribute[];
  readonly cssClasses: string[];
  readonly styles: string[];
}

export type Cardinality = 'zero_or_one' | 'zero_or_more' | 'one_or_more' | 'only_one' | 'md_parent';

interface ErRelationship {
  /** The id of an entity or a subgraph. */
  readonly start: string;
  readonly end: string;
  readonly label: string;
  /** How many of the start there are, written beside it. */
  readonly startCardinality: Cardinality;
  readonly endCardinality: Cardinality;
  readonly isIdentifying: boolean;
}

interface ErSubgraph {
  readonly id: string;
  readonly title: string;
  /** The names of its entities and the ids of the subgraphs directly inside. */
  readonly members: readonly string[];
  readonly direction: string | undefined;
  readonly cssClasses: string[];
  readonly styles: string[];
}

/** What an entity-relationship diagram says, and the rules by which its statements add up. Drawing it changes nothing here. */
export class ErModel implements DocumentTexts {
  title: string | undefined;
  accTitle: string | undefined;
  accDescr: string | undefined;
  direction = 'TB';
  /** By their names. */
  readonly entities = new Map<string, ErEntity>();
  readonly relationships: ErRelationship[] = [];
  /** Inner ones stand before those around them. */
  readonly subgraphs: ErSubgraph[] = [];
  readonly styleClasses = new Map<string, StyleClass>();

  private readonly closedSubgraphs = new Map<string, ErSubgraph>();
  private readonly claimed = new Set<string>();
  private readonly copies = new StyleCopies('er', 'ER diagram');

  /** Mentions an entity, which is made the first time. Its first alias stays. */
  addEntity(name: string, alias = ''): ErEntity {
    let entity = this.entities.get(name);
    if (!entity) {
      const id = `entity-${name}-${this.entities.size}`;
      entity = { id, name, alias, attributes: [], cssClasses: ['default'], styles: [] };
      this.entities.set(name, entity);
    }
    entity.alias ||= alias;
    return entity;
  }

  /** Both ends are names of entities, or of subgraphs that are closed already. */
  addRelationship(relationship: ErRelationship): void {
    const idOf = (name: string) => {
      const { id } = this.addEntity(name);
      return this.closedSubgraphs.has(name) ? name : id;
    };
    const start = idOf(relationship.start);
    this.relationships.push({ ...relationship, start, end: idOf(relationship.end) });
  }

  /** Closes a subgraph. Its members lie in it unless an inner one has them already. */
  addSubgraph(id: string, entries: readonly GroupEntry[], title: string): void {
    const { members, direction } = claimMembers(id, entries, this.claimed);
    const subgraph = { id, title, members, direction, cssClasses: [], styles: [] };
    this.subgraphs.push(subgraph);
    this.closedSubgraphs.set(id, subgraph);
  }

  defineStyle(names: readonly string[], declarations: readonly string[]): void {
    defineStyleClasses(this.styleClasses, names, declarations, this.copies);
  }

  setStyle(names: readonly string[], declarations: readonly string[]): void {
    for (const { styles } of this.styled(names)) this.copies.copy(styles, declarations);
  }

  setCssClasses(names: readonly string[], cssClasses: readonly string[]): void {
    for (const styled of this.styled(names)) this.copies.copy(styled.cssClasses, cssClasses);
  }

  /** The entities and closed subgraphs of these names. */
  private styled(names: readonly string[]) {
    const both = [this.entities, this.closedSubgraphs];
    return names.flatMap((name) => both.flatMap((known) => known.get(name) ?? []));
  }
}
