import type { ShellBridge } from '~/base/desktop-door';
import { fieldsOf, type Fields } from '~/base/fields';
import type { VeskWork } from '~/base/work-door';

import type { ShellConnection } from '../shell-connection';

/** Gives the page its link to the coding agent. A shell that is started anew takes it up again. */
export function connectWork(
  { request, onEvent }: ShellBridge,
  onReturn: ShellConnection['onReturn'],
): VeskWork {
  const listeners = new Set<(event: Fields) => void>();
  let isOn = false;
  const tell = (event: string, payload: unknown) => {
    for (const listener of listeners) listener({ ...fieldsOf(payload), event });
  };
  onEvent(({ event, payload }) => tell(event, payload));
  onReturn(() => {
    const takeUp = async () => {
      tell('status', { status: await request(isOn ? 'enable' : 'status') });
      tell('work', await request('list'));
    };
    takeUp().catch(() => undefined);
  });
  return {
    async request(operation, input) {
      const answer = await request(operation, input);
      if (operation === 'enable' || operation === 'disable') isOn = fieldsOf(answer).on === true;
      return answer;
    },
    onEvent(listener) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
  };
}
