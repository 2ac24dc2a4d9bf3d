import type { ShellBridge, VeskDesktop } from '~/base/desktop-door';

import type { ShellConnection } from '../shell-connection';

/** Gives the page its way to the market. A shell that is started anew goes on with the symbol that is followed. */
export function connectMarket(
  { request, onEvent }: ShellBridge,
  onReturn: ShellConnection['onReturn'],
): Pick<VeskDesktop, 'market' | 'onMarket'> {
  let watched: Parameters<ShellBridge['request']>[1];
  onReturn(() => {
    if (watched) request('watch', watched).catch(() => undefined);
  });
  return {
    market(operation, input) {
      if (operation === 'watch') watched = input;
      return request(operation, input);
    },
    onMarket: (listener) => onEvent(({ payload }) => listener(payload)),
  };
}
