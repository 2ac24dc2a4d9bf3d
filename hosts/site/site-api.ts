import { mkdir } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { join } from 'node:path';
import type { Duplex } from 'node:stream';

import { WebSocketServer } from 'ws';

import { feedProtocol } from '~/base/sync-protocol';

import { makeGoogleSite } from './accounts/google-site';
import { makeSendMail } from './accounts/site-mails';
import { openKeyFile } from './histories/key-file';
import { VaultFeed } from './histories/vault-feed';
import { refuseSocket } from './refuse-socket';
import { ServantPost } from './relay/servant-post';
import { answerApi, hasLeft, refusalOf } from './site-answers';
import type { SiteParts } from './site-call';
import { answerCall, letIn, notFound } from './site-door';
import type { SiteSettings } from './site-settings';
import { noteFailure } from './store/database-away';
import { startDeletingOldRows } from './store/old-rows';
import { openDatabase } from './store/site-database';

export interface SiteApi {
  /** Answers any request under "/api/". */
  readonly answer: (request: IncomingMessage, response: ServerResponse) => void;
  /** Takes over a request to become a socket. */
  readonly upgrade: (request: IncomingMessage, socket: Duplex, head: Buffer) => void;
  /** Waits for what is being answered: the server closes its connections first. */
  readonly close: () => Promise<void>;
}

/** Opens the site's data and makes what answers "/api/". Fails with a sentence for whoever runs the site. */
export async function openApi(settings: SiteSettings): Promise<SiteApi> {
  const { origin } = new URL(settings.address);
  await mkdir(settings.data, { recursive: true, mode: 0o700 });
  const db = await openDatabase(settings.database ?? join(settings.data, 'site.db'));
  const keys = await openKeyFile(join(settings.data, 'site.key'), db).catch(async (error) => {
    await db.destroy();
    throw error;
  });
  const site: SiteParts = {
    origin,
    db,
    keys,
    feed: new VaultFeed(db, settings.database !== undefined),
    servants: new ServantPost(),
    hasProxy: settings.hasProxy,
    google: settings.google && makeGoogleSite(settings.google),
    sendMail: settings.mail ? makeSendMail(settings.mail, origin) : undefined,
  };
  const stopDeleting = startDeletingOldRows(db);
  const running = new Set<Promise<void>>();
  const sockets = new WebSocketServer({
    noServer: true,
    // A desktop sends the end of a talk. Other devices send nothing.
    maxPayload: 2 * 1024 * 1024,
    // Browsers refuse a socket that doesn't name the protocol they asked for.
    handleProtocols: (asked) => asked.has(feedProtocol) && feedProtocol,
  });

  return {
    answer(request, response) {
      const work = answerApi(site, request, response)
        .catch((error: unknown) => {
          if (!hasLeft(error)) noteFailure(error);
          response.destroy();
        })
        .finally(() => running.delete(work));
      running.add(work);
    },
    upgrade(request, socket, head) {
      socket.on('error', () => socket.destroy());
      letIn(site, request, 'SOCKET')
        .then(({ route, call }) => answerCall(route, call))
        .then(({ socket: welcome }) => {
          if (!welcome) throw notFound();
          sockets.handleUpgrade(request, socket, head, (opened) => {
            welcome(opened).catch(() => opened.terminate());
          });
        })
        .catch((error: unknown) => {
          refuseSocket(socket, refusalOf(error).status);
        });
    },
    async close() {
      site.feed.close();
      await Promise.all([stopDeleting(), ...running]);
      await db.destroy();
    },
  };
}
