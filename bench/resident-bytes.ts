import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

/** The memory that a program holds; 0 where the system doesn't tell. */
export async function residentBytes(pid = 0): Promise<number> {
  const told = await promisify(execFile)('ps', ['-o', 'rss=', '-p', String(pid)]).catch(() => null);
  return Number(told?.stdout ?? 0) * 1024;
}
