import { setChatty, useChattyMode } from '~/guild/chatter/chatty-switch';
import { setSpeechStyle, useSpeechStyle } from '~/guild/voice/speech-record';
import { Radio, RadioGroup } from '~/ui/radio-group';
import { SettingRow } from '~/ui/settings-rows';

const chattyNames = { off: '끄기', on: '켜기' } as const;
const chattyNotes = {
  off: '먼저 말을 걸지 않아요',
  on: '눈치껏 — 대화가 오가면 자주, 대답이 없으면 점점 덜, 입력에 바쁠 땐 틈을 기다려요',
} as const;
const styleNames = { bubble: '말풍선', subtitle: '자막' } as const;

/** What is the same for all servants of this device. */
export function AllServantsRows() {
  const chatty = useChattyMode();
  const style = useSpeechStyle();
  return (
    <>
      <SettingRow label="수다" note={chattyNotes[chatty]}>
        <RadioGroup label="수다" className="vk-choice">
          {(['off', 'on'] as const).map((mode) => (
            <Radio key={mode} chosen={mode === chatty} onChoose={() => setChatty(mode)}>
              {chattyNames[mode]}
            </Radio>
          ))}
        </RadioGroup>
      </SettingRow>
      <SettingRow
        label="말하는 모습"
        note={style === 'subtitle' && '화면 아래 가운데에 목소리에 맞춰 흐르는 큰 글씨'}
      >
        <RadioGroup label="말하는 모습" className="vk-choice">
          {(['bubble', 'subtitle'] as const).map((other) => (
            <Radio key={other} chosen={other === style} onChoose={() => setSpeechStyle(other)}>
              {styleNames[other]}
            </Radio>
          ))}
        </RadioGroup>
      </SettingRow>
    </>
  );
}
