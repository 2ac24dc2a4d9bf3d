import type { Mood } from '~/guild/heart/moods';
import type { VowelWeights } from '~/guild/voice/speech-record';

import type { ArmPose, BodyPose } from './mood-poses';
import type { Framing } from './placement';

/** How a figure is to look in one moment. Gazes go from -1 to 1, to the right and up; the rest from 0 to 1. */
export interface CharacterFrame {
  /** Seconds that the figure has lived. */
  readonly t: number;
  readonly mouth: number;
  readonly vowels: VowelWeights;
  /** Where the head is turned, and where the eyes look: they are faster. */
  readonly lookX: number;
  readonly lookY: number;
  readonly eyeX: number;
  readonly eyeY: number;
  readonly mood: Mood;
  readonly moodWeight: number;
  /** How strongly the mood is meant, and the line that it belongs to. */
  readonly strength: number;
  readonly lineAt: number;
  readonly body: BodyPose;
  readonly arms: ArmPose;
  /** How it goes along with music; `amount` is 0 without any. */
  readonly bounce: number;
  readonly swing: number;
  readonly amount: number;
}

/** A loaded model, drawn on a canvas of its own that stays hidden until somebody shows it. */
export interface Figure {
  readonly canvas: HTMLCanvasElement;
  draw(dt: number, frame: CharacterFrame): void;
  /** Whether a point of the window lies on something that was drawn. */
  hit(x: number, y: number): boolean;
  frame(framing: Framing): void;
  /** A square picture of the head, as a data address. */
  portrait?(): string;
  dispose(): void;
}

type Context = WebGLRenderingContext | WebGL2RenderingContext;

/** Whether a model covers this point of the window. The context has to keep what it has drawn. */
export function isDrawnAt(
  canvas: HTMLCanvasElement,
  context: Context,
  x: number,
  y: number,
): boolean {
  const { left, top, width, height } = canvas.getBoundingClientRect();
  const [across, up] = [(x - left) / width, 1 - (y - top) / height];
  if (!(across >= 0 && across < 1 && up >= 0 && up < 1)) return false;
  const pixel = new Uint8Array(4);
  context.readPixels(
    Math.floor(across * context.drawingBufferWidth),
    Math.floor(up * context.drawingBufferHeight),
    1,
    1,
    context.RGBA,
    context.UNSIGNED_BYTE,
    pixel,
  );
  return (pixel[3] ?? 0) > 24;
}

/** The size at which a canvas is drawn: screens with finer dots than two to a pixel gain nothing. */
export const drawnDots = (): number => Math.min(devicePixelRatio, 2);
