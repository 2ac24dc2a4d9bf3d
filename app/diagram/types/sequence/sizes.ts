import type { DataMap } from '../../engine/config';
import type { RenderOptions } from '../../engine/type-module';
import { booleanOr, numberWithin, textOr } from '../../kit/keeping/type-settings';

/** The sizes of one build, from the settings; a narrow one moves everything closer together and wraps all labels. */
export interface SequenceSizes {
  readonly isNarrow: boolean;
  /** In heads; then in messages, notes and titles of boxes and frames; then in tabs and numbers. */
  readonly fontSize: number;
  readonly messageSize: number;
  readonly smallSize: number;
  readonly padding: number;
  /** At which width labels wrap that do. */
  readonly wrapWidth: number;
  readonly actorGap: number;
  readonly leastHeadWidth: number;
  readonly leastHeadHeight: number;
  /** Beside the label of a head. */
  readonly headPadding: number;
  /** Above each message. */
  readonly messageGap: number;
  /** Beside the label of a message. */
  readonly messagePadding: number;
  readonly notePadding: number;
  /** How far a note over several actors reaches beyond the outer ones. */
  readonly noteOverhang: number;
  readonly boxMargin: number;
  readonly framePadding: number;
  /** Between a frame and one that lies in it. */
  readonly frameInset: number;
}

const largest = 2000;
const defaultPlace = 320;

export function sizesOf(
  section: DataMap,
  options: RenderOptions,
  isNarrow: boolean,
  actorCount: number,
): SequenceSizes {
  const { fontSize = 16, padding = 8 } = options;
  const setting = (key: string, fallback: number) =>
    numberWithin(section.get(key), fallback, 0, largest);
  const actorMargin = setting('actorMargin', 40);
  const leastHeadWidth = setting('width', 64);
  const wrapWidth = setting('width', 160);
  const noteMargin = setting('noteMargin', 10);
  const boxMargin = setting('boxMargin', 10);
  const shared = {
    isNarrow,
    fontSize,
    messageSize: Math.round(0.875 * fontSize),
    // A narrow build may still be shrunk to its place.
    smallSize: Math.round((isNarrow ? 0.8125 : 0.75) * fontSize),
    padding,
    leastHeadHeight: setting('height', Math.round(1.5 * fontSize) + 20),
    messageGap: Math.max(4, setting('messageMargin', 35) - 21),
  };
  if (!isNarrow) {
    return {
      ...shared,
      wrapWidth,
      actorGap: actorMargin,
      leastHeadWidth,
      headPadding: 16,
      messagePadding: 12,
      notePadding: noteMargin,
      noteOverhang: 16,
      boxMargin,
      framePadding: 20,
      frameInset: 10,
    };
  }
  const actorGap = Math.min(actorMargin, 8);
  const place = (options.maxWidth || defaultPlace) - 2 * padding;
  const share = place / Math.max(1, actorCount) - actorGap - 24;
  return {
    ...shared,
    wrapWidth: Math.min(wrapWidth, Math.max(32, share)),
    actorGap,
    leastHeadWidth: Math.min(leastHeadWidth, 48),
    headPadding: 8,
    messagePadding: 6,
    notePadding: Math.min(noteMargin, 6),
    noteOverhang: 8,
    boxMargin: Math.min(boxMargin, 6),
    framePadding: 12,
    frameInset: 6,
  };
}

/** What an author decides beside sizes. */
export interface SequenceSettings {
  /** "left", "right", or anything else for the middle. */
  readonly messageAlign: string;
  readonly showSequenceNumbers: boolean;
  readonly hideUnusedParticipants: boolean;
  readonly mirrorActors: boolean;
  readonly rightAngles: boolean;
}

export const readSettings = (section: DataMap): SequenceSettings => ({
  messageAlign: textOr(section.get('messageAlign'), 'center'),
  showSequenceNumbers: booleanOr(section.get('showSequenceNumbers'), false),
  hideUnusedParticipants: booleanOr(section.get('hideUnusedParticipants'), false),
  mirrorActors: booleanOr(section.get('mirrorActors'), true),
  rightAngles: booleanOr(section.get('rightAngles'), false),
});
