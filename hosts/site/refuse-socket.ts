import type { Duplex } from 'node:stream';

/** Refuses a request to become a socket. Nobody watches over it any more: left half open it would stay for good. */
export function refuseSocket(socket: Duplex, status: number): void {
  socket.once('finish', () => socket.destroy());
  socket.end(`HTTP/1.1 ${status} Refused\r\nconnection: close\r\ncontent-length: 0\r\n\r\n`);
}
