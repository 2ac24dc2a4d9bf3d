import type { IncomingMessage } from 'node:http';

import type { WebSocket } from 'ws';

import type { Fields } from '~/base/fields';

import type { GoogleSite } from './accounts/google-site';
import type { NewSession, Session } from './accounts/site-sessions';
import type { SendMail } from './accounts/site-mails';
import type { KeyFile } from './histories/key-file';
import type { VaultFeed } from './histories/vault-feed';
import type { ServantPost } from './relay/servant-post';
import type { SiteStore } from './store/site-database';

/** What the handlers work with. */
export interface SiteParts {
  /** The public address, such as "https://vesk.example". */
  readonly origin: string;
  /** Whether a proxy of our own says where requests come from. */
  readonly hasProxy: boolean;
  readonly db: SiteStore;
  readonly keys: KeyFile;
  readonly feed: VaultFeed;
  readonly servants: ServantPost;
  /** Missing where the site sends no mails. */
  readonly sendMail: SendMail | undefined;
  /** Missing where nobody signs in with Google. */
  readonly google: GoogleSite | undefined;
}

/** A request that may come in. What it carries is unchecked. */
export interface Call {
  readonly site: SiteParts;
  readonly session: Session | undefined;
  /** Tells the caller's computer from others. */
  readonly from: string;
  readonly cookies: string;
  readonly query: URLSearchParams;
  readonly fields: Fields;
}

export interface AccountCall extends Call {
  readonly session: Session;
}

/** The vault is the caller's own. */
export interface VaultCall extends AccountCall {
  readonly syncId: string;
  /** "" where the address names none. */
  readonly objectId: string;
  readonly request: IncomingMessage;
}

export interface Answer {
  readonly json?: unknown;
  /** JSON that may take minutes. */
  readonly slowJson?: Promise<unknown>;
  /** Takes over the socket that was asked for. One that it fails for is closed. */
  readonly socket?: (opened: WebSocket) => Promise<void>;
  readonly object?: { readonly bytes: number; readonly parts: AsyncIterable<Uint8Array> };
  /** Sends the browser on. */
  readonly location?: string;
  /** A new session for this browser; null ends the one that it has. */
  readonly session?: NewSession | null;
  /** Another cookie, as its whole header. */
  readonly cookie?: string;
}

/** Ends a call with a status, a code for the application and a sentence for the user. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    readonly code: string,
    message: string,
  ) {
    super(message);
  }
}
