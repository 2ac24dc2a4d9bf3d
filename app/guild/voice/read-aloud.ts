import { askHost, servantHost } from '~/base/servant-door';

import { brainErrorText, oneLine } from '../brains/brains';
import type { VoiceSettings } from '../people/servant-record';
import { browserCanSpeak, koreanVoice, speakInBrowser } from './browser-speech';
import type { Reading } from './reading';
import { playSpeechPieces } from './sound-pieces';
import { showBubble } from './speech-bubbles';
import { speechStyle } from './speech-record';
import { bubblePieces, captionPieces, isJapaneseText, speakableText } from './speech-text';
import { translateForVoice } from './translation';
import { voiceSetting } from './voice-settings';

export const voiceHostAvailable = (): boolean => servantHost() !== undefined;

/** Whether this window can read anything at all. */
export const canSound = (): boolean => voiceHostAvailable() || browserCanSpeak();

interface ReadOptions {
  /** Nobody asked to hear it: where there is no voice, it is only shown. */
  readonly auto: boolean;
  /** Gets the Japanese reading, where one had to be made. */
  readonly remember: ((reading: string) => void) | undefined;
}

/** Reads a line with the servant's voice. Never fails: the line tells why it could not be read. */
export async function readAloud(reading: Reading, { auto, remember }: ReadOptions): Promise<void> {
  const { servant, line, over } = reading;
  try {
    if (canSound()) await speak(reading, voiceSetting(servant), remember);
    else if (!auto) throw new Error('이 기기에서는 목소리를 낼 수 없어요.');
    reading.close();
  } catch (error) {
    if (over.aborted) return reading.close();
    reading.close(voiceErrorText(error));
    // Ends what is still being made for it.
    reading.stop();
    showBubble(servant, line.text, line.mood);
  }
}

async function speak(
  reading: Reading,
  settings: VoiceSettings,
  remember: ReadOptions['remember'],
): Promise<void> {
  const { voice: kind, speed } = settings;
  const isHosted = voiceHostAvailable();
  if (isHosted && kind === 'aivis') return speakJapanese(reading, settings, remember);
  const text = speakableText(reading.line.text);
  // The system's voices are those of the browser. Where none is Korean, the host has one.
  const voice = isHosted && kind === 'compatible' ? undefined : await koreanVoice();
  reading.over.throwIfAborted();
  if (text === '') return;
  if (isHosted && !voice) await playPieces(reading, text, 'speech.compatible', { speed });
  else await speakInBrowser(reading, text, { voice, speed });
}

async function speakJapanese(
  reading: Reading,
  settings: VoiceSettings,
  remember: ReadOptions['remember'],
): Promise<void> {
  const { servant, line, over } = reading;
  const { styleId } = settings;
  if (styleId === null) throw new Error('일본어 목소리를 먼저 골라 주세요.');
  let japanese = [line.speech ?? '', line.text].find(isJapaneseText);
  if (japanese === undefined) {
    reading.enter('translation');
    japanese = await translateForVoice(servant, line.text, over);
    over.throwIfAborted();
    remember?.(japanese);
    reading.enter('synthesis');
  }
  const text = speakableText(japanese);
  if (text === '') throw new Error('읽을 일본어 글을 만들지 못했어요. 다시 읽어 주세요.');
  await playPieces(reading, text, 'voice.say', { styleId, ...voiceTuning(settings) });
}

/** How a Japanese voice sounds. What was never set is as the voice has it. */
export const voiceTuning = ({ speed, intonation, tempo, pitch, volume }: VoiceSettings) => ({
  speed,
  intonation: intonation ?? 1,
  tempo: tempo ?? 1,
  pitch: pitch ?? 0,
  volume: volume ?? 1,
});

function playPieces(
  reading: Reading,
  text: string,
  operation: 'voice.say' | 'speech.compatible',
  options: Readonly<Record<string, unknown>>,
): Promise<void> {
  const pieces = speechStyle() === 'subtitle' ? captionPieces(text) : bubblePieces(text);
  return playSpeechPieces(reading, pieces, async (piece) => {
    const sound = await askHost(operation, { text: piece, ...options });
    if (!(sound instanceof Uint8Array)) throw new Error('목소리를 내지 못했어요.');
    return new Uint8Array(sound);
  });
}

/** What the user reads when a voice failed. */
export function voiceErrorText(error: unknown): string {
  const text = brainErrorText(error, '목소리를 내지 못했어요.');
  if (text.includes('지원하지 않는 서번트 명령')) {
    return '일본어 목소리를 쓰려면 Vesk를 완전히 껐다가 다시 켜 주세요.';
  }
  if (/음성 생성 실패 \(5\d\d\)/.test(text)) {
    return (
      '목소리 엔진이 소리를 만들지 못했어요. 그래픽 메모리가 모자랄 수 있어요 — GPU 를 쓰는 다른 프로그램을 닫거나, ' +
      '목소리 설정에서 ‘GPU 로 합성’을 끄고 엔진을 다시 켜 보세요.'
    );
  }
  return oneLine(text);
}
