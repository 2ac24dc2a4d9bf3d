import { useEffect, useState } from 'react';

import { createStore } from '~/base/store';

import { revealedLength } from './caption-timing';
import type { SpeechCue } from './speech-record';

/** A cue that also knows where in its line the sentence begins. */
export interface LineCue extends SpeechCue {
  readonly offset: number;
}

/** By line, what its voice has said so far. A line without an entry shows whole, one with no cue yet not at all. */
export const captionCues = createStore<ReadonlyMap<string, readonly LineCue[]>>(new Map());

/** Keeps a line's text back until its voice begins. */
export const holdCaption = (lineId: string): void =>
  captionCues.set((lines) => (lines.has(lineId) ? lines : new Map(lines).set(lineId, [])));

/** Shows more of a line that was kept back, at the times of its voice. */
export const appendCaptionCues = (lineId: string, cues: readonly LineCue[]): void =>
  captionCues.set((lines) => {
    const before = lines.get(lineId);
    return before && cues.length > 0 ? new Map(lines).set(lineId, [...before, ...cues]) : lines;
  });

/** Shows the whole line. */
export const dropCaptionCues = (lineId: string): void =>
  captionCues.set((lines) =>
    lines.has(lineId) ? new Map([...lines].filter(([id]) => id !== lineId)) : lines,
  );

export const isVoicePending = (lineId: string): boolean =>
  captionCues.get().get(lineId)?.length === 0;

/** Whether a line waits for its voice. */
export const useVoicePending = (lineId: string | null): boolean =>
  captionCues.use((lines) => lineId !== null && lines.get(lineId)?.length === 0);

/** As much of a line as its voice has said. */
export function useRevealedText(lineId: string, text: string): string {
  const cues = captionCues.use((lines) => lines.get(lineId));
  const [length, setLength] = useState(0);
  useEffect(() => {
    if (!cues?.length) return undefined;
    let request = 0;
    const step = () => {
      setLength(revealedLength(cues, Date.now()));
      request = requestAnimationFrame(step);
    };
    step();
    return () => cancelAnimationFrame(request);
  }, [cues]);
  if (!cues) return text;
  return cues.length > 0 ? text.slice(0, length) : '';
}
