import { WebSocket as NodeSocket } from 'ws';

import type { Visitor } from '../../../hosts/site/test-site-visitor';
import type { SiteRoad } from './site-request';

export interface TrialRoad extends SiteRoad {
  /** Each request as "GET changes?after=0&limit=500", without what names the vault. */
  readonly asked: string[];
  /** What requests get instead of the site's answer, by the beginning of their path. */
  readonly others: Map<string, () => Response>;
}

/** For tests: the road from one device to a real site, which can be watched and disturbed. */
export function createTrialRoad(visitor: Visitor): TrialRoad {
  const { origin } = visitor;
  const asked: string[] = [];
  const others = new Map<string, () => Response>();
  const session = () => ({ cookie: visitor.cookie, origin });
  return {
    origin,
    asked,
    others,
    async fetch(address, request) {
      const path = address.replace(/^.*\/api\/sync\/(?:v\/[^/]+\/)?/, '');
      asked.push(`${request.method ?? 'GET'} ${path}`);
      const other = [...others].find(([start]) => path.startsWith(start))?.[1];
      if (other) return other();
      const headers = new Headers(request.headers);
      for (const [name, value] of Object.entries(session())) headers.set(name, value);
      return fetch(address, { ...request, headers });
    },
    openSocket: (address, protocol) => new NodeSocket(address, protocol, { headers: session() }),
  };
}
