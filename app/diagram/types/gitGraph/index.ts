import { numberedColours } from '../../engine/palette';
import type { TypeModule } from '../../engine/type-module';
import { drawGitGraph } from './draw';
import type { GitGraphModel } from './model';
import { parseGitGraph } from './parser';

export const typeModule: TypeModule<GitGraphModel> = {
  type: 'gitGraph',
  themeColours: numberedColours('git', 0),
  parse: (text, config, title) => parseGitGraph(text, config, title),
  render: drawGitGraph,
};
