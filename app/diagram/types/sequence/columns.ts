import type { LabelLayout } from '../../kit/drawing/label-types';
import { headKind, headSize, type HeadSize } from './heads';
import type { SequenceLabels } from './labels';
import type { SequenceActor, SequenceEntry, SequenceMessage, SequenceModel } from './model';
import type { SequenceSettings, SequenceSizes } from './sizes';

/** A message to oneself reaches that far, and stands that far from its label. */
export const loopReach = 28;
export const loopLabelGap = 8;
/** What an activation adds to a lifeline. */
export const activationWidth = 10;
/** Between a lifeline and a note beside it. */
export const noteGap = 10;
/** Between neighbouring lifelines when a note stands there, without the note. */
export const roomBesideNote = 30;

const leastBadgeWidth = 16;
const badgePadding = 8;
const connectionRoom = 16;

/** An actor with its lifeline. */
export interface Column extends HeadSize {
  readonly actor: SequenceActor;
  readonly kind: string;
  readonly label: LabelLayout;
  /** The message that creates it, and the one that destroys it. */
  readonly createdBy: SequenceEntry | undefined;
  readonly destroyedBy: SequenceEntry | undefined;
}

/** The columns of the actors that are shown, from left to right. */
export function measureColumns(
  model: SequenceModel,
  settings: SequenceSettings,
  sizes: SequenceSizes,
  labels: SequenceLabels,
): readonly Column[] {
  const used = new Set(model.entries.flatMap(namesIn));
  return Array.from(model.actors.values())
    .filter(({ id }) => !settings.hideUnusedParticipants || used.has(id))
    .map((actor) => {
      const { id, type, description, wrap } = actor;
      const kind = headKind(type);
      const label = labels.text(description, sizes.fontSize, wrap);
      const creating = messageFrom(model.entries, model.createdActors.get(id));
      const destroying = messageFrom(model.entries, model.destroyedActors.get(id));
      return {
        actor,
        kind,
        label,
        ...headSize(kind, label, sizes),
        createdBy: creating?.to === id ? creating : undefined,
        destroyedBy: destroying && namesIn(destroying).includes(id) ? destroying : undefined,
      };
    });
}

const namesIn = (entry: SequenceEntry): readonly string[] =>
  'from' in entry ? [entry.from, entry.to] : 'actor' in entry ? [entry.actor] : [];

/** The first message from that place in the list on. */
const messageFrom = (
  entries: readonly SequenceEntry[],
  start: number | undefined,
): SequenceMessage | undefined =>
  start === undefined
    ? undefined
    : entries.find(
        (entry, index): entry is SequenceMessage => index >= start && entry.kind === 'message',
      );

/** The number of a message on its badge. */
export interface Badge {
  readonly text: string;
  readonly width: number;
}

/** The badges of all messages whose numbers are shown. */
export function numberMessages(
  entries: readonly SequenceEntry[],
  showAll: boolean,
  widthOf: (text: string) => number,
): ReadonlyMap<SequenceEntry, Badge> {
  const badges = new Map<SequenceEntry, Badge>();
  let number = 1;
  let step = 1;
  let isVisible = showAll;
  for (const entry of entries) {
    if (entry.kind === 'numbering') {
      number = entry.start || number;
      step = entry.step || step;
      isVisible = showAll || entry.isVisible;
    } else if (entry.kind === 'message') {
      const text = String(number);
      if (isVisible) {
        const width = Math.max(leastBadgeWidth, widthOf(text) + badgePadding);
        badges.set(entry, { text, width });
      }
      number = Math.round((number + step) * 100) / 100;
    }
  }
  return badges;
}

/** Columns that stand side by side in one box; a box whose actors aren't neighbours has several. */
export interface BoxRun {
  readonly box: NonNullable<SequenceActor['box']>;
  readonly first: number;
  last: number;
}

export function boxRuns(columns: readonly Column[]): readonly BoxRun[] {
  const runs: BoxRun[] = [];
  for (const [index, { actor }] of columns.entries()) {
    const run = runs.at(-1);
    if (!actor.box) continue;
    if (run?.box === actor.box && run.last === index - 1) run.last = index;
    else runs.push({ box: actor.box, first: index, last: index });
  }
  return runs;
}

/** What a message to oneself takes of the distance to the next lifeline, beside its label. */
export const roomBesideLoop = ({ isNarrow }: SequenceSizes, badge: Badge | undefined): number =>
  loopReach + loopLabelGap + (isNarrow ? 6 : 16) + activationWidth + (badge?.width ?? 0) / 2;

/** How far apart two columns must stand at least. */
interface Need {
  readonly from: number;
  readonly to: number;
  readonly distance: number;
}

/** The distances between neighbouring columns that leave room for all heads, messages and notes. */
export function columnGaps(
  columns: readonly Column[],
  entries: readonly SequenceEntry[],
  badges: ReadonlyMap<SequenceEntry, Badge>,
  sizes: SequenceSizes,
  labels: SequenceLabels,
): number[] {
  const indexOf = new Map(columns.map(({ actor }, index) => [actor.id, index]));
  const needs = new Map<number, Need>();
  const need = (from: number, to: number, distance: number) => {
    if (from < 0 || to >= columns.length) return;
    const key = from * columns.length + to;
    if (distance > (needs.get(key)?.distance ?? 0)) needs.set(key, { from, to, distance });
  };

  for (const entry of entries) {
    if (entry.kind !== 'message' && entry.kind !== 'note') continue;
    const sender = indexOf.get(entry.from);
    const receiver = indexOf.get(entry.to);
    if (sender === undefined || receiver === undefined) continue;
    const from = Math.min(sender, receiver);
    const to = Math.max(sender, receiver);
    if (entry.kind === 'note') {
      const label = labels.text(entry.text, sizes.messageSize, entry.wrap);
      const width = label.width + 2 * sizes.notePadding;
      const beside = width + roomBesideNote;
      if (entry.placement === 'left') need(from - 1, from, beside);
      else if (entry.placement === 'right') need(from, from + 1, beside);
      else if (from < to) need(from, to, width - 2 * sizes.noteOverhang);
      else {
        need(from - 1, from, width / 2 + noteGap);
        need(from, from + 1, width / 2 + noteGap);
      }
      continue;
    }
    const label = labels.message(entry.text, entry.wrap);
    const badge = badges.get(entry);
    if (from === to) {
      need(from, from + 1, label.width + roomBesideLoop(sizes, badge));
      continue;
    }
    const width = sizes.isNarrow
      ? Math.min(label.width, Math.max(16, sizes.wrapWidth - 16))
      : label.width;
    const created = columns[receiver]?.createdBy === entry ? (columns[receiver]?.w ?? 0) / 2 : 0;
    const connection = entry.joinsSender || entry.joinsReceiver ? connectionRoom : 0;
    const marks = activationWidth + (badge?.width ?? 0);
    need(from, to, width + 2 * sizes.messagePadding + marks + created + connection);
  }

  const gaps = columns.slice(1).map((column, index) => {
    const previous = columns[index] ?? column;
    const boxes = [previous.actor.box, column.actor.box];
    const borders = boxes[0] === boxes[1] ? 0 : boxes.filter((box) => box !== undefined).length;
    const heads = (previous.w + column.w) / 2 + sizes.actorGap + borders * sizes.boxMargin;
    return Math.max(heads, needs.get(index * columns.length + index + 1)?.distance ?? 0);
  });
  spreadNeeds(gaps, Array.from(needs.values()));
  return gaps;
}

/** Widens the gaps between columns that are still too near, all by the same; short spans come first. */
function spreadNeeds(gaps: number[], needs: readonly Need[]): void {
  const spans = needs
    .filter(({ from, to }) => to > from + 1)
    .sort((one, other) => one.to - one.from - (other.to - other.from) || one.from - other.from);
  for (const { from, to, distance } of spans) {
    const missing = distance - gaps.slice(from, to).reduce((sum, gap) => sum + gap, 0);
    if (missing <= 0) continue;
    for (let index = from; index < to; index++) {
      gaps[index] = (gaps[index] ?? 0) + missing / (to - from);
    }
  }
}
