import type { ServantRecord } from '~/guild/people/servant-record';
import { saveVoice } from '~/guild/people/servant-edits';
import { stopSpeech } from '~/guild/voice/voice-queue';
import { speaksAloud, toggleAutoSpeak, voiceSetting } from '~/guild/voice/voice-settings';
import { Icon } from '~/ui/icon';
import { runAction } from '~/ui/run-action';

import './voice.css';

/** Has a servant's answers read aloud, or no longer. */
export function VoiceToggle({ servant }: { readonly servant: ServantRecord }) {
  const settings = voiceSetting(servant);
  const isOn = speaksAloud(settings);
  return (
    <button
      type="button"
      className="vk-button is-icon vk-voice-toggle"
      aria-label="목소리"
      title={
        isOn
          ? '목소리 켜짐 — 답을 소리 내어 읽어 줘요. 누르면 꺼요'
          : '목소리 꺼짐 — 누르면 답을 소리 내어 읽어 줘요'
      }
      aria-pressed={isOn}
      onClick={() => {
        stopSpeech();
        void runAction('목소리', () => saveVoice(servant.id, toggleAutoSpeak(settings)));
      }}
    >
      <Icon id={isOn ? 'speaker' : 'speakerOff'} />
    </button>
  );
}
