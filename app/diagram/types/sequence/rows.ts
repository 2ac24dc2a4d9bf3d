import { escapeSourceText } from '../../engine/svg-text';
import type { IconHook } from '../../engine/type-module';
import { drawBox } from '../../kit/drawing/box-drawing';
import { drawLabel } from '../../kit/drawing/label-drawing';
import { withRoundedCorners } from '../../kit/drawing/style-attributes';
import { path } from '../../kit/drawing/svg-path';
import { activationWidth } from './columns';
import type { Extent } from './extent';
import { drawFrame, tabHeight, type OpenFrame } from './frames';
import { fillStyle, type Ground } from './ground';
import { barStep, edgeOf, halfBar, type Lane } from './lanes';
import type { Across, PlacedText, SequencePlan } from './layout-model';
import { drawArrow, drawLoop, type MessageRows } from './messages';
import type { SequenceEntry, SequenceMessage, SequenceNote } from './model';
import type { SequenceSettings } from './sizes';

const shortestBar = 14;
const frameGap = 12;
const endMargin = 20;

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
export class SequenceRows implements MessageRows {
  readonly layers = newLayers();
  private readonly frames: OpenFrame[] = [];

  constructor(
    readonly plan: SequencePlan,
    private readonly across: Across,
    readonly settings: SequenceSettings,
    private readonly lanes: readonly Lane[],
    readonly ground: Ground,
    readonly extent: Extent,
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
        ? drawLoop(this, message, sender, text.label, index, activating)
        : drawArrow(this, message, sender, receiver, text.label, index, activating);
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
