import type { ShellBridge, VeskDesktop } from '~/base/desktop-door';
import { unheardOrder } from '~/base/market-door';
import { isUnanswered } from '~/base/no-answer';

import type { ShellConnection } from '../shell-connection';

const unsentOrder = 'Vesk 프로그램이 꺼져 있어 주문을 넣지 않았어요. 다시 켠 뒤에 넣어 주세요.';

/** Gives the page its way to the market. A shell that is started anew goes on with the symbol that is followed. */
export function connectMarket(
  { request, onEvent }: ShellBridge,
  { onReturn, onTrouble }: Pick<ShellConnection, 'onReturn' | 'onTrouble'>,
): Pick<VeskDesktop, 'market' | 'onMarket'> {
  let watched: Parameters<ShellBridge['request']>[1];
  let isGone = false;
  onTrouble((reason) => (isGone = reason !== null));
  onReturn(() => {
    if (watched) request('watch', watched).catch(() => undefined);
  });
  return {
    async market(operation, input) {
      if (operation === 'watch') watched = input;
      try {
        return await request(operation, input);
      } catch (error) {
        // A connection that broke says what that means to files.
        if (operation === 'order' && isUnanswered(error)) throw new Error(unheardOrder);
        if (operation === 'order' && isGone) throw new Error(unsentOrder);
        throw error;
      }
    },
    onMarket: (listener) => onEvent(({ payload }) => listener(payload)),
  };
}
