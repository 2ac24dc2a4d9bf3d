import type { TypeModule } from '../../engine/type-module';
import { withPlainIndents } from './box-tree';
import { drawTreeView } from './draw';
import type { TreeViewModel } from './model';
import { parseTreeView } from './parser';

export const typeModule: TypeModule<TreeViewModel> = {
  type: 'treeView',
  parse: (text, _config, title) => withPlainIndents(text, (plain) => parseTreeView(plain, title)),
  render: drawTreeView,
};
