import { spawnSync } from 'node:child_process';

/**
 * Ends this program when the npm that started it is gone: a signal to npm doesn't reach what it started, and a
 * site that goes on unseen keeps its port and its database.
 */
export function endWithNpm() {
  if (!process.env.npm_lifecycle_event) return;
  const npm = findNpm();
  const parent = process.ppid;
  setInterval(() => {
    if (process.ppid !== parent || !isRunning(npm)) process.kill(process.pid, 'SIGTERM');
  }, 500).unref();
}

/** Where it can't be told, the shell between stands for npm. */
function findNpm() {
  const question = ['-o', 'ppid=,args=', '-p', String(process.ppid)];
  const { stdout } = spawnSync('ps', question, { encoding: 'utf8' });
  const [, above, command] = /^\s*(\d+)\s+(.*)/.exec(stdout ?? '') ?? [];
  // Some shells make way for what they start.
  return command?.includes('tools/start.mjs') ? Number(above) : process.ppid;
}

/** @param {number} id */
function isRunning(id) {
  try {
    return process.kill(id, 0);
  } catch (error) {
    // As root, some versions of npm start programs for the user who owns the folder.
    return error instanceof Error && 'code' in error && error.code === 'EPERM';
  }
}
