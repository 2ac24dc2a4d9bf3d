/** One tone of a cue. */
export interface CueNote {
  /** Seconds after the beginning of the cue. */
  readonly at: number;
  /** Counted from the cue's base note. */
  readonly semitone: number;
  readonly length: number;
  /** Semitones by which the pitch has moved when the note ends. */
  readonly glide?: number;
  readonly gain?: number;
}

export const note = (
  at: number,
  semitone: number,
  length: number,
  more: Pick<CueNote, 'glide' | 'gain'> = {},
): CueNote => ({ at, semitone, length, ...more });
