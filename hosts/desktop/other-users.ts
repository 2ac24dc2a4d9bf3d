import { readFileSync } from 'node:fs';
import type { Socket } from 'node:net';

/** Where Linux tells whose connections there are. */
const tables = ['/proc/net/tcp', '/proc/net/tcp6'];

/** Whether another user of this computer is at the other end. Only Linux tells; elsewhere nobody is. */
export function isOtherUser({ remotePort = 0, localPort = 0 }: Socket): boolean {
  const allowed = [0, process.getuid?.()];
  return tables
    .flatMap((table) => ownersOf(readTable(table), remotePort, localPort))
    .some((owner) => !allowed.includes(owner));
}

/** The users who hold the end of a connection that leads from one port to the other. */
export function ownersOf(table: string, from: number, to: number): readonly number[] {
  return table
    .split('\n')
    .map((line) => line.trim().split(/\s+/))
    .filter(([, near, far]) => portOf(near) === from && portOf(far) === to)
    .map((fields) => Number(fields[7]));
}

const portOf = (address = ''): number => Number.parseInt(address.split(':')[1] ?? '', 16);

function readTable(table: string): string {
  try {
    return readFileSync(table, 'latin1');
  } catch {
    return '';
  }
}
