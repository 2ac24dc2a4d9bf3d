import { spawn } from 'node:child_process';

/** Shows the address in the user's browser. A computer without a screen or a browser is left alone. */
export function openBrowser(address: string): void {
  const [program, ...options] = openerFor(process.platform);
  if (!program) return;
  const opener = spawn(program, [...options, address], { stdio: 'ignore', detached: true });
  opener.on('error', () => undefined);
  opener.unref();
}

function openerFor(platform: NodeJS.Platform): readonly string[] {
  if (platform === 'darwin') return ['open'];
  if (platform === 'win32') return ['cmd', '/c', 'start', ''];
  return process.env.DISPLAY || process.env.WAYLAND_DISPLAY ? ['xdg-open'] : [];
}
