import type { ShellConnection } from './shell-connection';

/** Browsers never connect to this port. */
const nowhere = 'ws://127.0.0.1:1/';

/**
 * Takes the site from the page while the shell is out of reach. Another program may have the port then: it would
 * be taken for the site, and told what is for that only.
 */
export function guardSite(
  { onTrouble, onReturn }: Pick<ShellConnection, 'onTrouble' | 'onReturn'>,
  token: string,
): void {
  let isOpen = true;
  onTrouble((reason) => {
    if (reason !== null) isOpen = false;
  });
  const isShut = (address: string | URL): boolean => {
    const { host, pathname } = new URL(address, `http://${location.host}`);
    return !isOpen && host === location.host && pathname.startsWith('/api/');
  };

  const ask = globalThis.fetch;
  globalThis.fetch = async (asked, options) => {
    const address = asked instanceof Request ? asked.url : asked;
    if (isShut(address)) throw new TypeError('The shell is out of reach.');
    return ask(asked, options);
  };
  globalThis.WebSocket = class extends WebSocket {
    constructor(address: string | URL, protocols?: string | string[]) {
      super(isShut(address) ? nowhere : address, protocols);
    }
  };
  // Each run of the shell opens the way anew, and only to pages that come with their token.
  onReturn(() => {
    ask(`/shell.js?token=${token}`).then(
      ({ ok }) => (isOpen = ok),
      () => undefined,
    );
  });
}
