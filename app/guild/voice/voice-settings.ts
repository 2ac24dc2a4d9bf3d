import type { ServantRecord, VoiceSettings } from '../people/servant-record';

const usualVoice: VoiceSettings = {
  voice: 'system',
  styleId: null,
  speed: 1,
  autoSpeak: false,
};

export const voiceSetting = ({ voice }: Pick<ServantRecord, 'voice'>): VoiceSettings =>
  voice ?? usualVoice;

/** Whether lines are read without being asked for. */
export const speaksAloud = ({ voice, autoSpeak }: VoiceSettings): boolean =>
  voice !== 'off' && autoSpeak;

/** Has lines read from now on, or no longer. A servant without a voice gets one. */
export function toggleAutoSpeak(settings: VoiceSettings): VoiceSettings {
  if (speaksAloud(settings)) return { ...settings, autoSpeak: false };
  const voice = settings.voice === 'off' ? 'system' : settings.voice;
  return { ...settings, voice, autoSpeak: true };
}
