import type { TypeModule } from '../../engine/type-module';
import { renderWardleyMap } from './draw';
import { buildWardleyMap } from './map-builder';
import type { WardleyMap } from './model';
import { parseWardley } from './parser';

export const typeModule: TypeModule<WardleyMap> = {
  type: 'wardley',
  section: 'wardley-beta',
  parse: (text, _config, title) => buildWardleyMap(parseWardley(text), title),
  render: renderWardleyMap,
};
