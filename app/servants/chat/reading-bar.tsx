import type { TalkLine } from '~/guild/talk/talk-lines';
import { useVoicePending } from '~/guild/voice/caption-cues';
import { voicePlayback } from '~/guild/voice/reading';
import { stopSpeech } from '~/guild/voice/voice-queue';
import { Icon } from '~/ui/icon';

import './voice.css';

const phaseWords = {
  translation: '일본어로 옮기는 중…',
  synthesis: '목소리를 준비하는 중…',
  playback: '읽는 중',
} as const;

/** Tells that one of a room's lines is being read, and ends it. A line that waits for its voice tells it itself. */
export function ReadingBar({ lines }: { readonly lines: readonly Pick<TalkLine, 'id'>[] }) {
  const { lineId, phase } = voicePlayback.use();
  const isPending = useVoicePending(lineId);
  if (phase === 'idle' || isPending || !lines.some(({ id }) => id === lineId)) return null;
  return (
    <div className="vk-reading">
      <Icon id="speaker" />
      <span role="status">{phaseWords[phase]}</span>
      <button type="button" className="vk-button is-quiet" onClick={() => stopSpeech()}>
        그만 읽기
      </button>
    </div>
  );
}
