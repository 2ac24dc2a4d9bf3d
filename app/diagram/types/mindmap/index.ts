import { numberedColours } from '../../engine/palette';
import type { TypeModule } from '../../engine/type-module';
import { parseOutline } from '../../kit/reading/outline-parser';
import { drawMindmap } from './draw';
import { MindmapModel } from './model';

export const typeModule: TypeModule<MindmapModel> = {
  type: 'mindmap',
  math: true,
  themeColours: numberedColours('cScale', 1),
  parse(text, _config, title) {
    const model = new MindmapModel(title);
    parseOutline(text, model, { type: 'mindmap' });
    return model;
  },
  render: drawMindmap,
};
