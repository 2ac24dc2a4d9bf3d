import { fieldsOf, numberOr } from '~/base/fields';
import { clamp } from '~/base/numbers';
import { subscribeTopic } from '~/base/window-topics';
import { captionDisplayMs, captionLinger } from '~/guild/voice/caption-timing';
import {
  readSpeech,
  speechStyle,
  vowels,
  type ServantSpeech,
  type VowelWeights,
} from '~/guild/voice/speech-record';

import type { FigureLife } from './frame-loop';

import '../chat/chat-line.css';

interface SpeechBubble {
  readonly element: HTMLElement;
  close(): void;
}

const thinkingTime = 90_000;
const readingTime = (text: string): number => clamp(90 * text.length, 6_000, 20_000);

/** Shows what a servant says, and lets its figure live by it. `onDismiss` hears when the user closes it. */
export function makeSpeechBubble(
  servantId: string,
  life: FigureLife,
  onDismiss: () => void,
): SpeechBubble {
  const name = document.createElement('b');
  const button = document.createElement('button');
  const text = document.createElement('p');
  const element = document.createElement('div');
  element.className = 'vk-mascot-bubble';
  element.role = 'status';
  element.ariaLive = 'polite';
  element.hidden = true;
  button.type = 'button';
  button.textContent = '×';
  button.title = button.ariaLabel = '말풍선 닫기';
  const header = document.createElement('header');
  header.append(name, button);
  element.append(header, text);

  let timer: ReturnType<typeof setTimeout> | undefined;
  const close = () => {
    clearTimeout(timer);
    element.hidden = true;
    life.isShown = false;
    life.mood = 'neutral';
  };
  const closeIn = (time: number) => {
    clearTimeout(timer);
    timer = setTimeout(() => {
      // Somebody may still be reading.
      if (!element.hidden && element.matches(':hover')) closeIn(2_000);
      else close();
    }, time);
  };

  const show = (speech: ServantSpeech) => {
    element.hidden = speechStyle() === 'subtitle';
    element.classList.toggle('is-thinking', speech.thinking);
    name.textContent = speech.name;
    if (speech.thinking) text.replaceChildren(waitingDots());
    else if (text.textContent !== speech.text) text.textContent = speech.text;
  };

  const hear = (speech: ServantSpeech) => {
    const before = life.speech;
    const wasShown = life.isShown;
    life.speech = speech;
    const isSubtitle = speechStyle() === 'subtitle';
    if (speech.hide) {
      // A caption stays for a moment, and the face with it.
      if (isSubtitle && wasShown && !before?.thinking) closeIn(captionLinger);
      else close();
      return;
    }
    show(speech);
    life.isShown = true;
    life.mood = (!speech.thinking && speech.mood) || 'neutral';
    if (speech.at !== before?.at) {
      life.moodAt = Date.now();
      life.strength = speech.strength ?? 1;
    }
    if (speech.speaking) clearTimeout(timer);
    else if (speech.thinking) closeIn(thinkingTime);
    else closeIn(isSubtitle ? captionDisplayMs(speech.text) : readingTime(speech.text));
  };

  button.addEventListener('click', () => {
    close();
    onDismiss();
  });
  subscribeTopic('servant-speech', (value) => {
    const speech = readSpeech(value);
    if (speech?.servant === servantId) hear(speech);
  });
  subscribeTopic('servant-mouth', (value) => {
    const { servant, level, vowel } = fieldsOf(value);
    if (servant !== servantId) return;
    life.level = numberOr(level, 0);
    if (vowel !== undefined) life.vowels = readVowels(vowel);
  });
  return { element, close };
}

function readVowels(value: unknown): VowelWeights {
  const weights = { aa: 0, ih: 0, ou: 0, ee: 0, oh: 0 };
  for (const vowel of vowels) weights[vowel] = numberOr(fieldsOf(value)[vowel], 0);
  return weights;
}

function waitingDots(): HTMLElement {
  const dots = document.createElement('span');
  dots.className = 'vk-dots';
  dots.role = 'img';
  dots.ariaLabel = '답을 만드는 중';
  dots.append(...Array.from({ length: 3 }, () => document.createElement('i')));
  return dots;
}
