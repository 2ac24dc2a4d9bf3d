import { fieldsOf, jsonIn, textOf } from '~/base/fields';

import { lookAtSession } from '../account/start-account';

/** What following a vault's changes needs of a socket. */
export type FeedSocket = Pick<WebSocket, 'addEventListener' | 'close'>;

/** The road to a site. Trials play several devices, each with a session of its own. */
export interface SiteRoad {
  readonly origin: string;
  readonly fetch: (address: string, request: RequestInit) => Promise<Response>;
  readonly openSocket: (address: string, protocol: string) => FeedSocket;
}

/** The site that serves this page. The browser sends its session along. */
export const ownSite = (): SiteRoad => ({
  origin: location.origin,
  async fetch(address, request) {
    const answer = await fetch(address, request);
    // Another device has ended the session: then it is over here, too.
    if (answer.status === 401) void lookAtSession();
    return answer;
  },
  openSocket: (address, protocol) => new WebSocket(address, protocol),
});

/** A failed request, in a sentence for the user. */
class SiteError extends Error {
  override readonly name = 'SiteError';
  constructor(
    message: string,
    /** The answer's HTTP status; 0 when none came. */
    readonly status: number,
    options?: ErrorOptions,
  ) {
    super(message, options);
  }
}

interface SiteRequest {
  /** Without one, something is asked for. */
  readonly method?: 'POST' | 'PUT';
  readonly body?: string | Uint8Array<ArrayBuffer>;
  readonly signal?: AbortSignal;
}

/** Asks the site's sync server. Resolves to what a JSON answer says, and to the bytes of any other. */
export async function askSite(
  site: SiteRoad,
  path: string,
  request?: SiteRequest,
): Promise<unknown> {
  const headers: HeadersInit =
    typeof request?.body === 'string' ? { 'Content-Type': 'application/json' } : {};
  try {
    const answer = await site.fetch(`${site.origin}/api/sync/${path}`, { ...request, headers });
    if (!answer.ok)
      throw new SiteError(failureText(answer.status, await answer.text()), answer.status);
    const isJson = answer.headers.get('Content-Type')?.includes('json') ?? false;
    return isJson ? await answer.json() : new Uint8Array(await answer.arrayBuffer());
  } catch (error) {
    if (error instanceof SiteError) throw error;
    const text = '동기화 서버에 연결하지 못했습니다. 네트워크를 확인해 주세요.';
    throw new SiteError(text, 0, { cause: error });
  }
}

function failureText(status: number, text: string): string {
  // Whatever stands between page and site answers in its own way.
  const said = textOf(fieldsOf(jsonIn(text)).error);
  return said || text || `동기화 서버 오류(${status})`;
}
