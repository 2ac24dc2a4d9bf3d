import type { TypeModule } from '../../engine/type-module';
import { parseOutline } from '../../kit/reading/outline-parser';
import { drawKanban } from './draw';
import { KanbanModel } from './model';

export const typeModule: TypeModule<KanbanModel> = {
  type: 'kanban',
  math: true,
  parse(text, _config, title) {
    const model = new KanbanModel(title);
    parseOutline(text, model, { type: 'kanban', shapeData: true });
    return model;
  },
  render: drawKanban,
};
