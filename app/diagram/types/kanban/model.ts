import { DravikError } from '../../engine/dravik-error';
import { dataEntry, readShapeData } from '../../kit/keeping/shape-data';
import type { OutlineBuilder } from '../../kit/reading/outline-parser';
import { outlineShape, type OutlineShape } from '../../kit/reading/outline-shape';

/** A card, or what a column says of itself. */
export interface KanbanItem {
  /** The name that was written before the brackets, or the label. */
  readonly id: string;
  readonly label: string;
  icon?: string | undefined;
  readonly assigned?: string | undefined;
  readonly ticket?: string | undefined;
  readonly priority?: string | undefined;
  cssClasses?: string;
}

export interface KanbanSection extends KanbanItem {
  readonly items: KanbanItem[];
}

export class KanbanModel implements OutlineBuilder {
  readonly type = 'kanban';
  readonly sections: KanbanSection[] = [];
  readonly getType = outlineShape;
  private last: KanbanItem | undefined;
  private sectionLevel: number | undefined;
  /** An item further left than the columns: only the last line may be one. */
  private misplaced: KanbanItem | undefined;

  constructor(readonly title: string | undefined) {}

  addNode(level: number, id: string, label: string, _shape: OutlineShape, metadata?: string): void {
    const item: KanbanItem = { id, label, ...(metadata && readMetadata(metadata, id)) };
    if (this.misplaced) {
      const message = `Items without section detected, found section ("${this.misplaced.label}")`;
      throw new DravikError(message, 'semantic', { type: 'kanban' });
    }
    this.sectionLevel ??= level;
    this.last = item;
    if (level === this.sectionLevel) {
      const section = { ...item, items: [] };
      this.sections.push(section);
      this.last = section;
      return;
    }
    this.sections.at(-1)?.items.push(item);
    if (level < this.sectionLevel) this.misplaced = item;
  }

  decorateNode(decoration: { readonly icon: string } | { readonly class: string }): void {
    if (!this.last) return;
    if ('icon' in decoration) this.last.icon = decoration.icon;
    else this.last.cssClasses = decoration.class;
  }
}

function readMetadata(text: string, id: string): Partial<KanbanItem> {
  const data = readShapeData(text, `Metadata of "${id}"`, 'kanban');
  if (!data) return {};
  const shape = dataEntry(data, 'shape');
  // A board draws no shapes, but a name that could be none is a mistake.
  if (shape && (shape !== shape.toLowerCase() || shape.includes('_'))) {
    const message = `No such shape: ${shape}. Shape names should be lowercase.`;
    throw new DravikError(message, 'semantic', { type: 'kanban' });
  }
  const label = dataEntry(data, 'label');
  return {
    ...(label && { label }),
    icon: dataEntry(data, 'icon'),
    assigned: dataEntry(data, 'assigned'),
    ticket: dataEntry(data, 'ticket'),
    priority: dataEntry(data, 'priority'),
  };
}
