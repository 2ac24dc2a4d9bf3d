import type { Fields } from '~/base/fields';

import { askModel, type ModelAsk, type ModelServer } from './model-server';
import type { HostRequests } from '../servant-bridge';

/** Where an answer is to come from, and what is wished for beside what every server knows. */
type Source = Pick<ModelAsk, 'wishes'> & { readonly server: ModelServer };

/**
 * The requests by which a page asks a model, hears the answer grow and calls it off: "local.chat",
 * "local.cancel" and the event "local.delta", or the same of "connect".
 */
export function makeModelChats(
  kind: 'local' | 'connect',
  findSource: (input: Fields) => Promise<Source>,
): HostRequests {
  const running = new Map<unknown, AbortController>();
  return {
    async [`${kind}.chat`](input, caller) {
      const { requestId, model, prompt } = input;
      const messages = Array.isArray(input.messages) ? input.messages : [];
      const stopping = new AbortController();
      running.set(requestId, stopping);
      try {
        const { server, wishes } = await findSource(input);
        return await askModel(server, {
          wishes,
          model: String(model),
          messages: messages.length > 0 ? messages : [{ role: 'user', content: prompt }],
          signal: AbortSignal.any([caller.signal, stopping.signal]),
          onText: (text) => caller.tell(`${kind}.delta`, { requestId, text }),
        });
      } finally {
        running.delete(requestId);
      }
    },
    async [`${kind}.cancel`]({ requestId }) {
      running.get(requestId)?.abort();
    },
  };
}
