import { escapeSourceText, escapeXml, svgNum } from '../../engine/svg-text';
import type { IconHook } from '../../engine/type-module';
import { drawBox } from '../../kit/drawing/box-drawing';
import { baselineShift, drawLabel } from '../../kit/drawing/label-drawing';
import type { LabelLayout } from '../../kit/drawing/label-types';
import { withRoundedCorners } from '../../kit/drawing/style-attributes';
import { path } from '../../kit/drawing/svg-path';
import { edgeElement } from '../../kit/shapes/edge-element';
import { circle } from '../../kit/shapes/shape-geometry';
import { casingFor } from '../../layout/casings';
import { activationWidth, loopLabelGap, loopReach, type Badge, type Column } from './columns';
import { Extent } from './extent';
import { drawFrame, tabHeight, type OpenFrame } from './frames';
import { fillStyle, type Ground } from './ground';
import { figureHeight, isFigure } from './heads';
import type { Across, PlacedText, SequencePlan } from './layout-model';
import { drawMessageHead, headInset } from './message-heads';
import type { SequenceEntry, SequenceMessage, SequenceNote } from './model';
import type { SequenceSettings } from './sizes';

const halfBar = activationWidth / 2;
/** By how much an activation in another one is moved. */
const barStep = 4;
const shortestBar = 14;
const loopHeight = 22;
const loopCorner = 6;
const dotRadius = 4;
const badgeHeight = 16;
const frameGap = 12;
const endMargin = 20;
const lineColour = 'var(--_l)';
const background = 'var(--_bg)';
/** Between the arrow to a new actor whose head is a figure, and its lifeline. */
const figureReach = 18;

/** A column on its way down. */
export interface Lane {
  readonly column: Column;
  readonly x: number;
  /** Where its head begins, and its lifeline. */
  top: number;
  lifeStart: number;
  /** Where it was destroyed. */
  lifeEnd?: number;
  /** Where its open activations began, the innermost last. */
  readonly activations: number[];
}

/** What the rows drew, by the layers that they stand in. */
const newLayers = () => ({
  rects: '',
  activations: '',
  frames: '',
  casings: '',
  edges: '',
  destroys: '',
  labels: '',
  notes: '',
});

/** Draws all entries below each other, from `y` on. */
export class SequenceRows {
  readonly layers = newLayers();
  private readonly frames: OpenFrame[] = [];

  constructor(
    private readonly plan: SequencePlan,
    private readonly across: Across,
    private readonly settings: SequenceSettings,
    private readonly lanes: readonly Lane[],
    private readonly ground: Ground,
    private readonly extent: Extent,
    private readonly icons: IconHook | undefined,
    public y: number,
  ) {}

  draw(): void {
    for (const [index, entry] of this.plan.entries.entries()) this.drawEntry(entry, index);
    this.y += endMargin;
    for (const lane of this.lanes) {
      while (lane.activations.length > 0) this.closeActivation(lane, this.y);
    }
  }

  private drawEntry(entry: SequenceEntry, index: number): void {
    switch (entry.kind) {
      case 'activate':
        this.laneOf(entry.actor)?.activations.push(this.y);
        break;
      case 'deactivate': {
        const lane = this.laneOf(entry.actor);
        if (lane && lane.activations.length > 0) {
          this.y = Math.max(this.y, this.closeActivation(lane, this.y));
        }
        break;
      }
      case 'frame':
        this.openFrame(entry);
        break;
      case 'section': {
        const frame = this.frames.at(-1);
        if (!frame) break;
        this.y += frameGap;
        const title = frame.box.titles[frame.dividers.length + 1];
        frame.dividers.push(this.y);
        this.y += title?.height ?? 0;
        break;
      }
      case 'frameEnd':
        this.closeFrame();
        break;
      case 'note':
      case 'message': {
        const text = this.across.texts.get(entry);
        if (!text) break;
        if (entry.kind === 'note') this.drawNote(entry, text, index);
        else this.drawMessage(entry, text, index);
        break;
      }
      case 'numbering':
      case 'join':
    }
  }

  private laneOf(actor: string): Lane | undefined {
    return this.lanes[this.plan.indexOf.get(actor) ?? -1];
  }

  /** Ends the innermost activation, a little further down when it would be too short, and returns where. */
  private closeActivation({ column, x, activations }: Lane, y: number): number {
    const start = activations.pop() ?? y;
    const end = Math.max(y, start + shortestBar);
    const left = x - halfBar + activations.length * barStep;
    this.extent.widen({ left, right: left + activationWidth });
    const id = escapeSourceText(column.actor.id);
    const attrs = ` class="dravik-activation" data-id="${id}" rx="2"`;
    const bar = drawBox(left, start, activationWidth, end - start, attrs);
    // Outer ones end later and lie behind.
    this.layers.activations = bar + this.layers.activations;
    return end;
  }

  private openFrame(entry: SequenceEntry): void {
    const box = this.across.frames.get(entry);
    if (!box) return;
    const isRect = box.kind === 'rect';
    const top = this.y + (isRect ? 8 : frameGap);
    this.frames.push({ box, top, dividers: [] });
    if (isRect) this.ground.openFills.push(fillStyle(box.texts[0] ?? ''));
    this.y = isRect ? top : top + Math.max(tabHeight, (box.titles[0]?.height ?? 0) + 2);
  }

  private closeFrame(): void {
    const frame = this.frames.pop();
    if (!frame) return;
    this.y += frameGap;
    const { box, top } = frame;
    if (box.kind !== 'rect') {
      this.layers.frames += drawFrame(frame, this.y, this.plan.sizes.smallSize, this.ground);
      return;
    }
    const fill = this.ground.openFills.pop();
    const attrs = withRoundedCorners(fill || ' fill-opacity="0.5"');
    const { left, width } = box.span;
    const rect = drawBox(left, top, width, this.y - top, ` class="dravik-rect"${attrs}`);
    this.layers.rects = rect + this.layers.rects;
  }

  private drawNote(note: SequenceNote, { label, span, from }: PlacedText, index: number): void {
    const lane = this.lanes[from];
    const { notePadding } = this.plan.sizes;
    const top = this.y + 10;
    const height = label.height + 2 * Math.max(4, notePadding - 4);
    const shift =
      lane && note.placement !== 'over'
        ? edgeOf(lane, note.placement === 'left' ? -1 : 1) - lane.x
        : 0;
    const left = span.left + shift;
    this.extent.widen({ left, right: span.right + shift });
    this.layers.notes +=
      `<g class="dravik-note" data-id="i${index}">` +
      drawBox(left, top, span.width, height, withRoundedCorners('')) +
      drawLabel(
        label,
        span.middle + shift,
        top + height / 2,
        ' class="dravik-label" stroke="none" fill="var(--_fg)"',
        this.icons,
      ) +
      '</g>';
    this.y = top + height;
  }

  private drawMessage(message: SequenceMessage, text: PlacedText, index: number): void {
    const sender = this.lanes[text.from];
    const receiver = this.lanes[text.to];
    if (!sender || !receiver) return;
    const activating = this.activationsBehind(index, message.to);
    const y =
      sender === receiver
        ? this.drawLoop(message, sender, text.label, index, activating)
        : this.drawArrow(message, sender, receiver, text.label, index, activating);
    for (const lane of new Set([sender, receiver])) {
      if (lane.column.destroyedBy === message) this.y = Math.max(this.y, this.destroy(lane, y));
    }
  }

  /** How many activations of the receiver begin with the message at that place. */
  private activationsBehind(index: number, receiver: string): number {
    let count = 0;
    for (let at = index + 1; ; at++) {
      const entry = this.plan.entries[at];
      if (entry?.kind === 'activate' && entry.actor === receiver) count++;
      else if (entry?.kind !== 'deactivate' && entry?.kind !== 'join') return count;
    }
  }

  /** Draws a message to another actor and returns where its line lies. */
  private drawArrow(
    message: SequenceMessage,
    sender: Lane,
    receiver: Lane,
    label: LabelLayout,
    index: number,
    activating: number,
  ): number {
    const { line, joinsSender, joinsReceiver } = message;
    const { messageGap, messagePadding } = this.plan.sizes;
    const direction = receiver.x > sender.x ? 1 : -1;
    const { w, h, kind } = receiver.column;
    const isCreating = receiver.column.createdBy === message;
    // The name of a figure stands below it, out of the arrow's way.
    const headMiddle = (isFigure(kind) ? figureHeight : h) / 2;
    const labelRoom = messageGap + (label.height > 0 ? label.height + 2 : 6);
    const y = this.y + Math.max(labelRoom, isCreating ? headMiddle + 6 : 0);

    let start = joinsSender ? sender.x + dotRadius * direction : edgeOf(sender, direction);
    let end = joinsReceiver
      ? receiver.x - dotRadius * direction
      : edgeOf(receiver, -direction, activating);
    if (isCreating) {
      receiver.top = y - headMiddle;
      receiver.lifeStart = receiver.top + h;
      if (!joinsReceiver) end = receiver.x - direction * (isFigure(kind) ? figureReach : w / 2 + 1);
    }

    const span = new Extent(Math.min(sender.x, receiver.x), Math.max(sender.x, receiver.x));
    const ink = this.ground.inkBeneath(span);
    const colour = ink ?? lineColour;
    let markers = '';
    if (joinsSender) markers += dot(sender.x, y, colour);
    if (joinsReceiver) markers += dot(receiver.x, y, colour);
    const badge = this.plan.badges.get(message);
    if (badge && !line.atEnd) {
      const middle = end - (joinsReceiver ? direction * (badge.width / 2 + 2) : 0);
      markers += this.drawBadge(badge, middle, y);
      end = middle - (direction * badge.width) / 2;
    } else if (badge) {
      const middle = start + (joinsSender ? direction * (badge.width / 2 + 2) : 0);
      markers += this.drawBadge(badge, middle, y);
      start = middle + (direction * badge.width) / 2;
    }
    const heads = (fill: string, stroke?: string) =>
      (line.atStart ? drawMessageHead(line.head, start, y, -direction, true, fill, stroke) : '') +
      (line.atEnd ? drawMessageHead(line.head, end, y, direction, false, fill, stroke) : '');

    const inset = direction * headInset(line);
    const d = path`M${start + (line.atStart ? inset : 0)},${y}H${end - (line.atEnd ? inset : 0)}`;
    this.addEdge(message, index, d, heads(colour) + markers, ink);
    if (!ink && this.ground.crossesFill(span)) {
      this.layers.casings += casingFor(d, heads(background, background));
    }

    const [low, high] = [Math.min(start, end), Math.max(start, end)];
    const { messageAlign } = this.settings;
    const x =
      messageAlign === 'left'
        ? low + messagePadding + label.width / 2
        : messageAlign === 'right'
          ? high - messagePadding - label.width / 2
          : (low + high) / 2;
    const labelText = this.ground.drawLabel(label, x, y - 4 - label.height / 2);
    this.addLabel(index, label, x, labelText);
    this.y = isCreating ? Math.max(y, receiver.lifeStart - 6) : y;
    return y;
  }

  /** Draws a message to the sender itself and returns where its loop ends. */
  private drawLoop(
    message: SequenceMessage,
    lane: Lane,
    label: LabelLayout,
    index: number,
    activating: number,
  ): number {
    const { line, joinsSender, joinsReceiver } = message;
    const badge = this.plan.badges.get(message);
    // The message above may have its number right over this one's.
    const gap = Math.max(this.plan.sizes.messageGap, badge ? badgeHeight + 2 : 0);
    const top = this.y + gap + Math.max(0, (label.height - loopHeight) / 2);
    const bottom = top + loopHeight;
    let start = joinsSender ? lane.x + dotRadius : edgeOf(lane, 1);
    let end = joinsReceiver ? lane.x + dotRadius : edgeOf(lane, 1, activating);
    const half = (badge?.width ?? 0) / 2;
    const far = Math.max(start, end) + loopReach + half;

    const ink = this.ground.inkBeneath(new Extent(lane.x, far));
    const colour = ink ?? lineColour;
    let markers = '';
    if (joinsSender) markers += dot(lane.x, top, colour);
    if (joinsReceiver) markers += dot(lane.x, bottom, colour);
    if (badge && !line.atEnd) {
      markers += this.drawBadge(badge, end, bottom);
      end += half;
    } else if (badge) {
      markers += this.drawBadge(badge, start, top);
      start += half;
    }
    if (line.atStart) markers += drawMessageHead(line.head, start, top, -1, true, colour);
    if (line.atEnd) markers += drawMessageHead(line.head, end, bottom, -1, false, colour);

    const inset = headInset(line);
    const from = start + (line.atStart ? inset : 0);
    const to = end + (line.atEnd ? inset : 0);
    const arc = (x: number, y: number) => path`A${loopCorner},${loopCorner} 0 0 1 ${x},${y}`;
    const d = this.settings.rightAngles
      ? path`M${from},${top}H${far}V${bottom}H${to}`
      : path`M${from},${top}H${far - loopCorner}` +
        arc(far, top + loopCorner) +
        path`V${bottom - loopCorner}` +
        arc(far - loopCorner, bottom) +
        path`H${to}`;
    this.addEdge(message, index, d, markers, ink);

    const middle = (top + bottom) / 2;
    const x = far + loopLabelGap + label.width / 2;
    this.addLabel(index, label, x, this.ground.drawLabel(label, x, middle));
    this.extent.widen({ left: lane.x, right: far });
    this.y = Math.max(bottom, middle + label.height / 2);
    return bottom;
  }

  private addEdge(
    { line }: SequenceMessage,
    index: number,
    d: string,
    markers: string,
    ink: string | undefined,
  ): void {
    const dash = line.isDotted ? '4 4' : undefined;
    const classes = ' dravik-message';
    this.layers.edges += edgeElement({ classes, id: `i${index}`, d, markers, ink, dash });
  }

  private addLabel(index: number, label: LabelLayout, x: number, drawn: string): void {
    if (!drawn) return;
    this.extent.widen({ left: x, right: x }, label.width / 2);
    this.layers.labels += `<g class="dravik-edge-label" data-id="i${index}">${drawn}</g>`;
  }

  private drawBadge({ text, width }: Badge, x: number, y: number): string {
    const { smallSize } = this.plan.sizes;
    const plate = ` rx="${badgeHeight / 2}" fill="var(--_l)" stroke="none"`;
    return (
      '<g class="dravik-sequence-number">' +
      drawBox(x - width / 2, y - badgeHeight / 2, width, badgeHeight, plate) +
      `<text x="${svgNum(x)}" y="${svgNum(y + baselineShift * smallSize)}" text-anchor="middle"` +
      ` font-size="${smallSize}" fill="var(--_bg)" stroke="none">${escapeXml(text)}</text></g>`
    );
  }

  /** Ends a lifeline below the line at `y` with a cross and returns the foot of that. */
  private destroy(lane: Lane, y: number): number {
    const end = y + 16;
    lane.lifeEnd = end;
    const { x, column } = lane;
    const d =
      path`M${x - 6},${end - 6}L${x + 6},${end + 6}` +
      path`M${x + 6},${end - 6}L${x - 6},${end + 6}`;
    const id = escapeSourceText(column.actor.id);
    this.layers.destroys += `<path class="dravik-destroy" data-id="${id}" d="${d}"/>`;
    return end + 6;
  }
}

/** The side of a lifeline, with its open activations and those that are about to begin. */
function edgeOf({ x, activations }: Lane, side: number, more = 0): number {
  const count = activations.length + more;
  if (count === 0) return x;
  return side < 0 ? x - halfBar : x + halfBar + (count - 1) * barStep;
}

const dot = (x: number, y: number, colour: string) =>
  circle(dotRadius, ` class="dravik-central" fill="${colour}" stroke="none"`, x, y);
