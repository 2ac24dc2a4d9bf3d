import type { ShellConnection } from '../shell-connection';

/** Browsers never connect to this port. */
const nowhere = 'ws://127.0.0.1:1/';

/**
 * Leads what the page asks of its site over the shell, which knows its pages by the name of its run: `firstRun` until
 * they are connected. While the shell is out of reach the site is, too. Another program may have the port then: it
 * would be taken for the site, and told what is for that only.
 */
export function guardSite(
  { run, onTrouble }: Pick<ShellConnection, 'run' | 'onTrouble'>,
  firstRun: string,
): void {
  let isOpen = true;
  onTrouble((reason) => {
    isOpen = reason === null;
  });
  /** Null for the site while it is out of reach. */
  const wayTo = (asked: string | URL): string | URL | null => {
    const address = new URL(asked, `http://${location.host}`);
    if (address.host !== location.host || !address.pathname.startsWith('/api/')) return asked;
    address.pathname = address.pathname.replace('/api/', `/api/${run() || firstRun}/`);
    return isOpen ? address : null;
  };

  const ask = globalThis.fetch;
  globalThis.fetch = async (asked, options) => {
    const isRequest = asked instanceof Request;
    const address = wayTo(isRequest ? asked.url : asked);
    if (address === null) throw new TypeError('The shell is out of reach.');
    return ask(isRequest ? new Request(address, asked) : address, options);
  };
  globalThis.WebSocket = class extends WebSocket {
    constructor(address: string | URL, protocols?: string | string[]) {
      super(wayTo(address) ?? nowhere, protocols);
    }
  };
}
