import type { Drawing } from '~/ui/icon-drawings';

import type { PartId } from './device-names';
import type { EffectId } from './effect-names';

/** Devices and modulators, in the hand of the house's icons. */
export const partDrawings: Readonly<Record<PartId, Drawing>> = {
  string: {
    line: 'M2.75 12H6c.85-4.75 1.7-4.75 2.6 0s1.75 4.75 2.6 0 1.75-4.75 2.6 0 1.75 4.75 2.6 0h4.85',
  },
  chime: { line: 'M12 3.25v4.5M7 14.75v-1.5a5 5 0 0 1 10 0v1.5zM12 14.75v5.5M10.25 20.25h3.5' },
  tube: {
    line: 'M5 8.75h14a1.25 1.25 0 0 1 1.25 1.25v4A1.25 1.25 0 0 1 19 15.25H5A1.25 1.25 0 0 1 3.75 14v-4A1.25 1.25 0 0 1 5 8.75z',
    dots: 'M8 12h.01M12 12h.01M16 12h.01',
    width: 2.2,
  },
  echo: { line: 'M3.5 19h17M5 16V5M9.25 16V8.25M13 16v-5M16.25 16v-3M19 16v-1.25' },
  room: {
    line: 'M3 18.75h18M4.75 18.75V12a7.25 7.25 0 0 1 14.5 0v6.75M8.25 18.75V13a3.75 3.75 0 0 1 7.5 0v5.75',
  },
  filter: { line: 'M3.5 8h7.25c4.75 0 5 3.5 7.25 8M3.5 19.5h17' },
  ring: {
    line: 'M3.25 7.25c2.9-4 5.85-4 8.75 0s5.85 4 8.75 0M10.25 12.25l3.5 3.5M13.75 12.25l-3.5 3.5M3.5 19.5c.95-2 1.9-2 2.85 0M17.65 19.5c.95-2 1.9-2 2.85 0',
  },
  crush: { line: 'M3.5 17.75H7V13h3.25V7.25h3.5V13H17v4.75h3.5' },
  lfo: { line: 'M3 12c1.9-8 4.1-8 6 0s4.1 8 6 0 4.1-8 6 0' },
  rand: { line: 'M3.5 13.5H7V7.25h3.5V17H14v-6.5h3.25v-5h3.25' },
};

/** The same for effects, and for a node that plays backwards. */
export const effectDrawings: Readonly<Record<EffectId | 'rev', Drawing>> = {
  none: { line: 'M4.5 12a7.5 7.5 0 1 0 15 0a7.5 7.5 0 1 0-15 0zM6.75 17.25l10.5-10.5' },
  rev: { line: 'M20 12H4.5M10.25 6.25 4.5 12l5.75 5.75' },
  grain: {
    dots: 'M5 9h.01M8.25 15.5h.01M9.5 6h.01M12 11.5h.01M13.5 18h.01M15 7.5h.01M16.75 13.5h.01M19.25 9.5h.01M5.5 18.5h.01',
    width: 2.5,
  },
  hpf: { line: 'M6 16c2.25-4.5 2.5-8 7.25-8h7.25M3.5 19.5h17' },
  bpf: { line: 'M3.5 17.5c4.25 0 4.25-11 8.5-11s4.25 11 8.5 11' },
  shimmer: {
    line: 'M3.75 18a8.25 8.25 0 0 1 16.5 0M12 3.5c.3 2 .95 2.65 3 3-2.05.35-2.7 1-3 3-.3-2-.95-2.65-3-3 2.05-.35 2.7-1 3-3z',
  },
  chorus: {
    line: 'M3 10c1.5-4.5 3-4.5 4.5 0s3 4.5 4.5 0 3-4.5 4.5 0M7.5 14c1.5-4.5 3-4.5 4.5 0s3 4.5 4.5 0 3-4.5 4.5 0',
  },
  breath: { line: 'M3 12c3-6.25 6-6.25 9 0s6 6.25 9 0M3 12c3 6.25 6 6.25 9 0s6-6.25 9 0' },
  freeze: { line: 'M4.75 5v14M19.25 5v14M8 12h8M13.25 9.25 16 12l-2.75 2.75' },
  revverb: {
    line: 'M8.5 18.75V12a6 6 0 0 1 12 0v6.75M12.5 18.75V13a2 2 0 0 1 4 0v5.75M5.75 9.5 3.25 12l2.5 2.5',
  },
  pingpong: { line: 'M3.5 5.25h17M3.5 18.75h17M5 15.75 9.5 8.25l4.75 7.5L19 8.25' },
  float: {
    line: 'M3.5 18.75c3 0 2.25-4.25 5.25-4.25s2.25-4.25 5.25-4.25 2.5-3.75 6-3.75M17.25 3.75 20 6.5l-2.75 2.75',
  },
  swell: { line: 'M20.5 5.75 4 12l16.5 6.25' },
  sag: { line: 'M3.5 7.25h5.25c6 0 4.5 9.25 11.25 9.25M17 13.5l3 3-3 3' },
  wobble: {
    line: 'M2.75 12c1-2.5 2-2.5 3 0s2.1 6.5 3.75 0 2.9-9 5 0 2.4 5 3.5 0 1.75-2.75 3.25-.75',
  },
  stutter: { line: 'M16.5 6.5v11M20 6.5v11M4 6.5h4v11H4zM11 6.5h2.25v11H11z' },
  vowel: { line: 'M3.25 17.5c2.5 0 1.9-10.5 4.5-10.5s1.75 7 3.75 7 1.6-4 3.5-4 1.5 7.5 5.75 7.5' },
  radio: {
    line: 'M5.75 8.75h12.5a2 2 0 0 1 2 2v6a2 2 0 0 1-2 2H5.75a2 2 0 0 1-2-2v-6a2 2 0 0 1 2-2zM7 8.75 16.5 4.5M7 12.25h10M13.5 11v2.5',
    dots: 'M7.5 15.75h.01M10.5 15.75h.01',
    width: 2,
  },
  reso: { line: 'M3.5 19h17M6 19V9.5M9.25 19v-5M12.25 19V4.5M15.5 19v-7M18.5 19V8' },
  reverb: partDrawings.room,
  delay: partDrawings.echo,
  lpf: partDrawings.filter,
  ring: partDrawings.ring,
  crush: partDrawings.crush,
};
