import { createStore } from '~/base/store';

import type { ServantRecord } from '../people/servant-record';
import type { TalkLine } from '../talk/talk-lines';
import { appendCaptionCues, type LineCue } from './caption-cues';
import { hideSpeakingBubbles, showSpeakingBubble } from './speech-bubbles';
import type { ServantSpeech } from './speech-record';

interface VoicePlayback {
  /** The line that is being read. */
  readonly lineId: string | null;
  /** "synthesis" lasts until the first sound, "playback" until the last. */
  readonly phase: 'idle' | 'translation' | 'synthesis' | 'playback';
  /** Why a line could not be read, and which. It stands until the next one is read. */
  readonly error: string;
  readonly errorLine: string | null;
}

/** What the voice of this window does. */
export const voicePlayback = createStore<VoicePlayback>({
  lineId: null,
  phase: 'idle',
  error: '',
  errorLine: null,
});

const idle = { lineId: null, phase: 'idle' } as const;

/** A line while it is read aloud. */
export class Reading {
  readonly servant: ServantRecord;
  readonly line: TalkLine;
  readonly #stopping = new AbortController();
  readonly #ending = new AbortController();
  /** Aborted when nothing more of it may be heard. */
  readonly stopped = this.#stopping.signal;
  /** Aborted, too, when only what is heard now may come to its end. */
  readonly over = AbortSignal.any([this.#stopping.signal, this.#ending.signal]);
  #isHeard = false;
  #isClosed = false;

  constructor(servant: ServantRecord, line: TalkLine) {
    this.servant = servant;
    this.line = line;
    voicePlayback.set({ lineId: line.id, phase: 'synthesis', error: '', errorLine: null });
  }

  enter(phase: 'translation' | 'synthesis'): void {
    if (!this.#isClosed) voicePlayback.set((playback) => ({ ...playback, phase }));
  }

  /** The first sound is heard. */
  begin(lipsync: Exclude<ServantSpeech['lipsync'], 'none'>): void {
    if (this.#isHeard || this.#isClosed) return;
    this.#isHeard = true;
    voicePlayback.set((playback) => ({ ...playback, phase: 'playback' }));
    showSpeakingBubble(this.servant, this.line.text, lipsync, this.line.mood);
  }

  /** Shows the line's text as it is said. */
  reveal(cues: readonly LineCue[]): void {
    appendCaptionCues(this.line.id, cues);
  }

  /** Ends it at once; with "soft", what is heard may fade or come to its end. */
  stop(how?: 'soft'): void {
    if (how === 'soft' && this.#isHeard) this.#ending.abort();
    else if (!this.stopped.aborted) {
      this.#stopping.abort();
      this.close();
    }
  }

  /** Nothing of it is heard any more. */
  close(error = ''): void {
    if (this.#isClosed) return;
    this.#isClosed = true;
    hideSpeakingBubbles();
    voicePlayback.set({ ...idle, error, errorLine: error ? this.line.id : null });
  }
}
