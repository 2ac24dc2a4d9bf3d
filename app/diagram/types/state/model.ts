import type { DocumentTexts } from '../../kit/reading/document-texts';
import { defineStyleClasses, StyleCopies, type StyleClass } from '../../kit/keeping/style-classes';
import { sanitizeSourceUrl } from '../../kit/keeping/url-cleaning';
import type { StateTreeStatement } from './tree';

/** What statements beside the tree say about a state. */
export interface StateRecord {
  readonly classes: string[];
  styles: readonly string[];
  /** A checked address. */
  link?: string;
  tooltip?: string;
}

const noRecord: StateRecord = { classes: [], styles: [] };

/** What a state diagram says. Drawing it changes nothing here. */
export class StateModel implements DocumentTexts {
  title: string | undefined;
  accTitle: string | undefined;
  accDescr: string | undefined;
  tree: readonly StateTreeStatement[] = [];
  readonly styleClasses = new Map<string, StyleClass>();

  private readonly records = new Map<string, StateRecord>();
  private readonly copies = new StyleCopies('state', 'State diagram');

  recordOf(id: string): StateRecord {
    return this.records.get(id) ?? noRecord;
  }

  private record(id: string): StateRecord {
    let record = this.records.get(id);
    if (!record) this.records.set(id, (record = { classes: [], styles: [] }));
    return record;
  }

  /** Names are separated by commas, here and below. */
  defineStyleClass(names: string, declarations: string): void {
    defineStyleClasses(
      this.styleClasses,
      namesIn(names),
      declarationsIn(declarations),
      this.copies,
    );
  }

  setCssClass(names: string, className: string): void {
    for (const name of namesIn(names)) this.record(name).classes.push(className);
  }

  /** Takes the place of what was said before. */
  setStyle(names: string, declarations: string): void {
    const styles = declarationsIn(declarations);
    for (const name of namesIn(names)) this.record(name).styles = styles;
  }

  setLink(id: string, url: string, tooltip: string): void {
    const record = this.record(id);
    record.link = sanitizeSourceUrl(url);
    record.tooltip = tooltip;
  }
}

const namesIn = (names: string) => names.split(',').map((name) => name.trim());

const declarationsIn = (text: string) =>
  text.split(',').map((declaration) => declaration.replaceAll(';', '').trim());
