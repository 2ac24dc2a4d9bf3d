import type { TypeModule } from '../../engine/type-module';
import { drawJourney } from './draw';
import type { JourneyModel } from './model';
import { parseJourney } from './parser';

export const typeModule: TypeModule<JourneyModel> = {
  type: 'journey',
  parse: (text, _config, title) => parseJourney(text, title),
  render: (model, _config, options) => drawJourney(model, options),
};
