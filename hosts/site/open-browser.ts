import { spawn } from 'node:child_process';

/** Shows the address in the user's browser. False when nobody looks: on a test machine, or without a screen. */
export function openBrowser(address: string): boolean {
  const [program, ...options] = openerFor(process.platform);
  if (!program || process.env.CI) return false;
  const opener = spawn(program, [...options, address], { stdio: 'ignore', detached: true });
  opener.on('error', () => undefined);
  opener.unref();
  return true;
}

function openerFor(platform: NodeJS.Platform): readonly string[] {
  if (platform === 'darwin') return ['open'];
  if (platform === 'win32') return ['rundll32', 'url.dll,FileProtocolHandler'];
  return process.env.DISPLAY || process.env.WAYLAND_DISPLAY ? ['xdg-open'] : [];
}
