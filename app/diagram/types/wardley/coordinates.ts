import { DravikError } from '../../engine/dravik-error';
import type { Flow, MapPoint } from './model';

/** A place as it is written: both from 0 to 1. */
export interface WrittenPoint {
  readonly visibility: number;
  readonly evolution: number;
}

/** `what` names the item in the message for a place outside the map. */
export const toMapPoint = ({ visibility, evolution }: WrittenPoint, what: string): MapPoint => ({
  x: toMapX(evolution, what),
  y: toMapX(visibility, what),
});

export function toMapX(share: number, what: string): number {
  if (share >= 0 && share <= 1) return share * 100;
  const message = `${what} lies outside the map: ${share} is not between 0 and 1.`;
  throw new DravikError(message, 'semantic', { type: 'wardley' });
}

/** Which way something flows through a port of a link: "+<>", "+>" or "+<". */
export function portFlow(port: string | undefined): Flow | undefined {
  if (port === undefined) return undefined;
  return port.includes('<>') ? 'bidirectional' : port.includes('<') ? 'backward' : 'forward';
}
