import type { Line } from '@codemirror/state';

import { findTyped } from './typed-letters';

/** One way to go on from a sign. Choosing it puts `insert` in the place of the text between `from` and `to`. */
export interface Offer {
  /** What typing finds it by. */
  readonly label: string;
  /** Stands before the label. */
  readonly sign?: string;
  readonly signClass?: string;
  /** A small text at the right. */
  readonly hint?: string;
  /** Heads the offers that share it. */
  readonly group?: string;
  readonly from: number;
  readonly to: number;
  readonly insert: string;
  /** Where in `insert` the cursor goes; its end by default. */
  readonly cursorAt?: number;
}

/** Where a sign was written. What was typed after it reaches up to the cursor. */
export interface SignPlace {
  readonly line: Line;
  readonly sign: number;
  readonly cursor: number;
}

/** All that a sign can mean at a place. */
export type OfferSource = (place: SignPlace) => readonly Offer[];

/**
 * The offers that hold what was typed; in each group first those that begin with it, and of them those
 * that have its last syllable as it is: "마" rather means "마인드맵" than "막대그래프".
 */
export function matchingOffers(offers: readonly Offer[], typed: string): readonly Offer[] {
  const groups = [...new Set(offers.map(({ group }) => group))];
  const written = typed.normalize().toLowerCase();
  return offers
    .flatMap((offer) => {
      const at = findTyped(offer.label, typed);
      if (at < 0) return [];
      const isWhole = offer.label.normalize().toLowerCase().includes(written);
      const rank = groups.indexOf(offer.group) * 4 + Math.sign(at) * 2 + (isWhole ? 0 : 1);
      return { offer, rank };
    })
    .sort((a, b) => a.rank - b.rank)
    .map(({ offer }) => offer);
}
