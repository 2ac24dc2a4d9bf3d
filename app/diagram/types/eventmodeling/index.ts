import type { TypeModule } from '../../engine/type-module';
import { renderEventModel } from './draw';
import type { EventModelDiagram } from './model';
import { parseEventModel } from './parser';
import { buildEventModel } from './story';

export const typeModule: TypeModule<EventModelDiagram> = {
  type: 'eventmodeling',
  keepComments: true,
  parse: (text, _config, title) => buildEventModel(parseEventModel(text), text, title),
  render: renderEventModel,
};
