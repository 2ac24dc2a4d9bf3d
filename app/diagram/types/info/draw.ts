import { measurerOf } from '../../engine/measuring';
import type { Drawing, RenderOptions } from '../../engine/type-module';
import { drawTitle, layoutTitle } from '../../kit/diagram-titles';
import { drawLabel } from '../../kit/label-drawing';
import { layoutLabel } from '../../kit/label-layout';
import { unwrappedWidth } from '../../kit/responsive-fitting';
import { wrapSvgDocument } from '../../kit/svg-document';
import type { InfoModel } from './model';

/** The version of the engine that users are told. */
const engineVersion = '1.13.0';
const titleGap = 8;

export function drawInfo(model: InfoModel, options: RenderOptions): Drawing {
  const { fontSize = 16, padding = 8 } = options;
  const measurer = measurerOf(options);
  const title = layoutTitle(model.title, measurer, fontSize, unwrappedWidth);
  const text = `Dravik v${engineVersion}`;
  const version = layoutLabel(text, false, measurer, fontSize, unwrappedWidth);

  const titleBlock = title.height === 0 ? 0 : title.height + titleGap;
  const width = Math.ceil(Math.max(title.width, version.width) + 2 * padding);
  const height = Math.ceil(titleBlock + version.height + 2 * padding);
  const versionY = padding + titleBlock + version.height / 2;
  const body =
    drawTitle(title, width / 2, padding + title.height / 2) +
    drawLabel(version, width / 2, versionY, ' class="dravik-version" fill="var(--_m)"');
  const svg = wrapSvgDocument('info', width, height, fontSize, options, model, body);
  return { svg, width, height, links: [] };
}
