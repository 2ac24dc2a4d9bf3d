import { connect, createServer, type Socket } from 'node:net';

import { listen } from '../hosts/site/loopback';

/** A server's socket as if it stood farther away: what comes and goes takes so many ms more. Resolves to a port. */
export async function slowRoad(place: string, delay: number) {
  const sockets = new Set<Socket>();
  const carry = (from: Socket, to: Socket) => {
    sockets.add(from);
    // In their order, since all wait equally long.
    from.on('data', (bytes) => setTimeout(() => to.destroyed || to.write(bytes), delay));
    from.on('close', () => setTimeout(() => to.destroy(), delay));
    from.on('error', () => from.destroy());
  };
  const server = createServer((near) => {
    const far = connect(place);
    near.setNoDelay(true);
    carry(near, far);
    carry(far, near);
  });
  const port = await listen(server, 0, '127.0.0.1');
  return {
    port,
    close() {
      server.close();
      for (const socket of sockets) socket.destroy();
    },
  };
}
