import { createServer, type Server } from 'node:net';

/** Systems without the newer kind of address have nothing at "::1" that anybody else could take. */
const notThere = new Set(['EADDRNOTAVAIL', 'EAFNOSUPPORT']);
const triesForAnyPort = 10;

/**
 * Listens on both addresses of this computer: browsers try either for "localhost", so that another
 * user's program on the second one would get the page's visitors. Fails when one is taken. Resolves to
 * the port, which is a free one for 0.
 */
export async function listenHere(server: Server, port: number): Promise<number> {
  const twin = createServer((socket) => void server.emit('connection', socket));
  for (let tries = 1; ; tries++) {
    const bound = await listen(server, port, '127.0.0.1');
    try {
      await listen(twin, bound, '::1');
      server.once('close', () => twin.close());
      return bound;
    } catch (error) {
      const { code = '' }: NodeJS.ErrnoException = Object(error);
      if (notThere.has(code)) return bound;
      await new Promise((resolve) => server.close(resolve));
      if (port !== 0 || tries === triesForAnyPort) throw error;
    }
  }
}

/** Resolves to the port. */
export const listen = (server: Server, port: number, address: string): Promise<number> =>
  new Promise((resolve, reject) => {
    server.once('error', reject);
    server.listen(port, address, () => {
      server.off('error', reject);
      const bound = server.address();
      resolve(typeof bound === 'object' && bound ? bound.port : port);
    });
  });
