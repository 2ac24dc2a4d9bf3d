import type { ServantRecord } from '../people/servant-record';
import type { TalkLine } from './talk-lines';

interface SpeakOptions {
  /** Nobody asked to hear the line, so it waits for its turn. */
  readonly auto?: boolean;
  /** An answer: it goes ahead of what waits. */
  readonly cut?: boolean;
  /** After so many ms in the queue the line is dropped. */
  readonly staleAfter?: number;
  /** Gets the Japanese reading, where one had to be made. */
  readonly remember?: (reading: string) => void;
}

/** How servants are heard, and how their figures show what they say. */
export interface LineVoice {
  /** Whether the servant's lines are read without being asked for. */
  speaksAloud(servant: ServantRecord): boolean;
  isSpeaking(): boolean;
  /** A line is translated or made into sound. Models have enough to do. */
  isPreparing(): boolean;
  /** Prepares the voice for a line that will come soon. */
  warm(servant: ServantRecord): void;
  /** Shows that the servant is thinking, until its next line or `drop`. */
  thinking(servant: ServantRecord): void;
  /** Shows a line without reading it. */
  bubble(servant: ServantRecord, line: TalkLine): void;
  /** Ends when the line was read or dropped. Never fails. */
  speak(servant: ServantRecord, line: TalkLine, options?: SpeakOptions): Promise<void>;
  /** Holds a line's text back until its voice begins. */
  hold(servant: ServantRecord, lineId: string): void;
  /** Shows the text that was held back, and ends the thinking. */
  drop(servantId: string, lineId: string): void;
  /** Ends what is being read; "soft" lets the piece end that is heard now. */
  stop(how?: 'soft'): void;
}

const silence: LineVoice = {
  speaksAloud: () => false,
  isSpeaking: () => false,
  isPreparing: () => false,
  warm() {},
  thinking() {},
  bubble() {},
  async speak() {},
  hold() {},
  drop() {},
  stop() {},
};

let current = silence;

/** The voice of this window. Without one, servants are silent and their text shows at once. */
export const lineVoice = (): LineVoice => current;

/** Gives this window a voice. Returns how to take it back. */
export function fillLineVoice(voice: LineVoice): () => void {
  current = voice;
  return () => {
    if (current === voice) current = silence;
  };
}
