import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

import { minute } from '~/base/durations';

/** Who may tell, by the session's own bus. Each offers its call under its own name. */
const clocks = [
  ['org.gnome.Mutter.IdleMonitor', '/org/gnome/Mutter/IdleMonitor/Core', 'GetIdletime'],
  ['org.freedesktop.ScreenSaver', '/org/freedesktop/ScreenSaver', 'GetSessionIdleTime'],
] as const;

const run = promisify(execFile);
/** Where nobody tells, somebody asks again after this, in ms. */
const deafRest = 5 * minute;

async function askClock([name, path, call]: (typeof clocks)[number]): Promise<number> {
  const options = ['--session', '--print-reply=literal', `--dest=${name}`, path, `${name}.${call}`];
  const { stdout } = await run('dbus-send', options, { timeout: 2_000 });
  return Number(/\bu?int\d+ (\d+)/.exec(stdout)?.[1] ?? NaN);
}

/**
 * Makes the function that tells for how many ms nobody has touched this computer, as Linux desktops know it. It
 * fails where they don't say. Undefined until it is clear in what the desktop counts: some do in seconds.
 */
export function makeIdleClock(ask = askClock): () => Promise<number | undefined> {
  let clock: (typeof clocks)[number] | undefined;
  let last: { readonly count: number; readonly at: number } | undefined;
  let unit: number | undefined;
  let deafUntil = 0;

  const read = async (): Promise<number> => {
    for (const one of clock ? [clock] : clocks) {
      const count = await ask(one).catch(() => NaN);
      clock = Number.isNaN(count) ? undefined : one;
      if (clock) return count;
    }
    deafUntil = Date.now() + deafRest;
    throw new Error('The desktop tells no idle time.');
  };
  return async () => {
    if (Date.now() < deafUntil) throw new Error('The desktop told no idle time.');
    const count = await read();
    const at = Date.now();
    const grown = last ? count - last.count : 0;
    // Seconds never grow that fast.
    if (last && grown > 0 && unit !== 1) unit = grown > (at - last.at) / 100 ? 1 : 1_000;
    last = { count, at };
    return unit && count * unit;
  };
}
