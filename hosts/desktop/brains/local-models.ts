import { errorText } from '~/base/error-text';
import { fieldsOf } from '~/base/fields';

import { ModelFailure } from './model-answer';
import { makeModelChats } from './model-chats';
import { askModel, listModels, type ModelServer } from './model-server';
import type { HostRequests } from '../servant-bridge';

/** What pages ask of the models on this computer. */
export const makeLocalModels = (server: ModelServer): HostRequests => ({
  async 'local.models'(_input, { signal }) {
    try {
      const models = await listModels(server, signal);
      return {
        running: true,
        models: models.map(({ id, meta }) => {
          const { n_params: count, size } = fieldsOf(meta);
          return {
            id,
            ...(typeof count === 'number' && { parameters: inBillions(count) }),
            ...(typeof size === 'number' && { size }),
          };
        }),
      };
    } catch (error) {
      if (error instanceof ModelFailure && error.kind === 'silent') {
        return { running: false, models: [] };
      }
      return { running: true, models: [], error: errorText(error) };
    }
  },
  ...makeModelChats('local', async ({ format, think }) => ({
    server,
    wishes: {
      // Left to themselves, many think for longer than anybody wants to wait in a talk.
      chat_template_kwargs: { enable_thinking: think === true },
      ...(format === 'json' && { response_format: { type: 'json_object' } }),
    },
  })),
  async 'local.warm'({ model }, { signal }) {
    const messages = [{ role: 'user', content: '.' }];
    await askModel(server, { model: String(model), messages, limit: 1, signal });
  },
});

/** How large a model is, as people say it: "8B", "0.6B". */
const inBillions = (count: number): string => `${Number((count / 1e9).toFixed(1))}B`;
