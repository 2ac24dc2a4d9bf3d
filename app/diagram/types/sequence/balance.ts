import { activationWidth } from './columns';
import { placeAcross, type Across, type SequencePlan } from './layout-model';
import type { SequenceMessage } from './model';

/** Keeps shares that fill the place exactly from going over it. */
const rounding = 0.01;

/** A message whose label has more lines than its text needs. */
interface WrappedMessage {
  readonly entry: SequenceMessage;
  readonly lines: number;
  /** The first of the gaps that it spans, and the one behind the last. */
  readonly from: number;
  readonly to: number;
  /** What each of these gaps lacks for the unwrapped label. */
  readonly need: number;
}

interface Balanced {
  readonly across: Across;
  /** Whether gaps grew, and whether each by what it needs rather than all by the same. */
  readonly isBalanced: boolean;
  readonly isProportional: boolean;
}

/** Gives the width that is left over to the gaps whose messages are wrapped, when that saves lines. */
export function balanceGaps(
  plan: SequencePlan,
  gaps: readonly number[],
  across: Across,
  spare: number,
  mayProportion: boolean,
): Balanced {
  const unchanged = { across, isBalanced: false, isProportional: false };
  const wrapped = spare > 0 ? wrappedMessages(plan, across) : [];
  const needs = gaps.map(() => 0);
  const marked = new Set<number>();
  for (const { from, to, need } of wrapped) {
    for (let gap = from; gap < to; gap++) {
      marked.add(gap);
      needs[gap] = Math.max(needs[gap] ?? 0, need);
    }
  }
  if (marked.size === 0) return unchanged;

  const widened = (share: (gap: number) => number) =>
    placeAcross(
      plan,
      gaps.map((gap, index) => gap + (marked.has(index) ? share(index) : 0)),
    );
  const evenShare = spare / marked.size;
  const even = widened(() => evenShare);
  const evenLines = lineCounts(wrapped, even);
  const before = sum(wrapped.map(({ lines }) => lines));

  const totalNeed = sum(needs);
  const shareOf = (gap: number) => ((needs[gap] ?? 0) * (spare - rounding)) / totalNeed;
  const canProportion = mayProportion && marked.size > 1 && totalNeed > 0;
  if (canProportion && Array.from(marked).some((gap) => shareOf(gap) > evenShare)) {
    const proportional = widened(shareOf);
    const lines = lineCounts(wrapped, proportional);
    const isBetter =
      sum(lines) < sum(evenLines) &&
      lines.every((count, index) => count <= (evenLines[index] ?? 0));
    if (isBetter && sum(lines) < before) {
      return { across: proportional, isBalanced: true, isProportional: true };
    }
  }
  return sum(evenLines) < before
    ? { across: even, isBalanced: true, isProportional: false }
    : unchanged;
}

function wrappedMessages(plan: SequencePlan, { texts, xs }: Across): readonly WrappedMessage[] {
  const { sizes, labels } = plan;
  const wrapped: WrappedMessage[] = [];
  for (const [entry, { label, from: sender, to: receiver }] of texts) {
    if (entry.kind !== 'message' || sender === receiver) continue;
    const natural = labels.source.messages.layout(entry.text, sizes.messageSize);
    if (label.lines.length <= natural.lines.length) continue;
    const from = Math.min(sender, receiver);
    const to = Math.max(sender, receiver);
    const room = (xs[to] ?? 0) - (xs[from] ?? 0) - 2 * sizes.messagePadding - activationWidth;
    const need = (natural.width - room) / (to - from);
    wrapped.push({ entry, lines: label.lines.length, from, to, need });
  }
  return wrapped;
}

const lineCounts = (wrapped: readonly WrappedMessage[], { texts }: Across) =>
  wrapped.map(({ entry }) => texts.get(entry)?.label.lines.length ?? 0);

const sum = (numbers: readonly number[]) => numbers.reduce((total, number) => total + number, 0);
