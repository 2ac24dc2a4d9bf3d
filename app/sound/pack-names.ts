/** The kinds of sound, in the order in which they are offered. The first one is the usual one. */
export const soundPackNames = [
  'minimal',
  'soft',
  'glass',
  'arcade',
  'mechanical',
  'organic',
  'dreamy',
  'scifi',
  'rubber',
  'cinematic',
  'studio',
  'zen',
] as const;

export type SoundPackName = (typeof soundPackNames)[number];
