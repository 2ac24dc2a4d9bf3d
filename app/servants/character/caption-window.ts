import { desktopShell } from '~/base/desktop-door';
import { subscribeTopic } from '~/base/window-topics';
import {
  captionDisplayMs,
  captionLinger,
  captionSentences,
  cueReveal,
  currentCue,
  lineAt,
  pacedCue,
  readingRevealRate,
  speakingRevealRate,
  wrapCaptionLines,
} from '~/guild/voice/caption-timing';
import { readSpeech, type ServantSpeech, type SpeechCue } from '~/guild/voice/speech-record';

import { onZoom, windowAround } from './window-size';

import './caption-window.css';

/** Shows at the bottom of the screen what servants say, as far as they have said it. */
export function mountSubtitle(root: HTMLElement): void {
  document.title = '자막';
  const isSeeThrough = desktopShell()?.mascotMouse !== undefined;
  if (!isSeeThrough) {
    standBelow();
    onZoom(standBelow);
  }
  const paragraph = document.createElement('p');
  const said = document.createElement('span');
  const unsaid = document.createElement('span');
  paragraph.role = 'status';
  paragraph.ariaLive = 'polite';
  unsaid.className = 'vk-subtitle-unsaid';
  paragraph.append(said, unsaid);
  root.className = 'vk-subtitle';
  root.classList.toggle('is-see-through', isSeeThrough);
  root.replaceChildren(paragraph);

  /** Whether a candidate takes no more than two lines where it will stand. */
  const fits = (candidate: string): boolean => {
    said.textContent = candidate;
    unsaid.textContent = '';
    return paragraph.offsetHeight <= 2 * parseFloat(getComputedStyle(paragraph).lineHeight) + 2;
  };
  const caption = new Caption(
    (text) => wrapCaptionLines(text, fits),
    ([spoken, rest]) => {
      said.textContent = spoken;
      unsaid.textContent = rest;
    },
    (isOn) => root.classList.toggle('is-on', isOn),
  );
  subscribeTopic('servant-speech', (value) => {
    const speech = readSpeech(value);
    if (speech) caption.hear(speech);
  });
}

/** A window that can't be see-through lies where the captions would be. */
function standBelow(): void {
  const { width: wanted, height } = windowAround({ width: 960, height: 124 });
  const width = Math.min(wanted, screen.availWidth);
  resizeTo(width, height);
  moveTo((screen.availWidth - width) / 2, screen.availHeight - height);
}

type Shown = readonly [said: string, unsaid: string];

/** The caption that is on, from the first record of a line until it goes. */
class Caption {
  readonly #wrap: (text: string) => readonly string[];
  readonly #show: (shown: Shown) => void;
  readonly #turn: (isOn: boolean) => void;
  #speech: ServantSpeech | null = null;
  #sentences: readonly string[] = [];
  #startedAt = 0;
  #isOn = false;
  /** It is shown whole, and about to go. */
  #isEnding = false;
  #text = '';
  #lines: readonly string[] = [];
  #revealed = -1;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #request = 0;

  constructor(
    wrap: (text: string) => readonly string[],
    show: (shown: Shown) => void,
    turn: (isOn: boolean) => void,
  ) {
    this.#wrap = wrap;
    this.#show = show;
    this.#turn = turn;
  }

  hear(speech: ServantSpeech): void {
    const before = this.#speech;
    const isOther = before !== null && before.servant !== speech.servant;
    if (this.#isOn && isOther && (speech.thinking || speech.hide)) return;
    this.#speech = speech;
    if (speech.thinking) this.#end();
    else if (speech.hide) this.#linger(before);
    else this.#begin(speech, before);
  }

  #begin(speech: ServantSpeech, before: ServantSpeech | null): void {
    if (!this.#isOn || before?.text !== speech.text || before.thinking || this.#isEnding) {
      const sentences = captionSentences(speech.text);
      this.#sentences = sentences.length > 0 ? sentences : [speech.text.trim()];
      this.#startedAt = Date.now();
      this.#isEnding = false;
      this.#text = '';
    }
    this.#isOn = true;
    this.#turn(true);
    clearTimeout(this.#timer);
    if (!speech.speaking) {
      this.#timer = setTimeout(() => this.#end(), captionDisplayMs(speech.text));
    }
    this.#step();
  }

  /** The sentence that was being said is shown to its end, and for a moment longer. */
  #linger(before: ServantSpeech | null): void {
    if (!this.#isOn || before?.thinking) {
      this.#end();
      return;
    }
    const text = before?.cues?.at(-1)?.text ?? (this.#text || this.#sentences.at(-1) || '');
    this.#reveal(text, text.length);
    this.#isEnding = true;
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => this.#end(), captionLinger);
  }

  #end(): void {
    clearTimeout(this.#timer);
    cancelAnimationFrame(this.#request);
    this.#isOn = false;
    this.#isEnding = false;
    this.#text = '';
    this.#turn(false);
  }

  #step(): void {
    cancelAnimationFrame(this.#request);
    if (!this.#isOn || this.#isEnding || !this.#speech) return;
    const now = Date.now();
    const cue = this.#cueAt(this.#speech, now);
    if (cue) this.#reveal(cue.text, cueReveal(cue, now));
    this.#request = requestAnimationFrame(() => this.#step());
  }

  #cueAt({ cues, speaking, lipsync }: ServantSpeech, now: number): SpeechCue | null {
    if (cues) return currentCue(cues, now);
    // The voice's own times come with its first piece.
    if (speaking && lipsync !== 'fake') return null;
    const rate = speaking ? speakingRevealRate : readingRevealRate;
    return pacedCue(this.#sentences, this.#startedAt, now, rate);
  }

  #reveal(text: string, length: number): void {
    if (text !== this.#text) {
      this.#text = text;
      this.#lines = this.#wrap(text);
      this.#revealed = -1;
    }
    if (length === this.#revealed) return;
    this.#revealed = length;
    const { index, start } = lineAt(this.#lines, length);
    const line = this.#lines[index] ?? '';
    this.#show([line.slice(0, length - start), line.slice(length - start)]);
  }
}
