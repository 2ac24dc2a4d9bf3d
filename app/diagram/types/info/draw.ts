import { measurerOf } from '../../engine/measuring';
import type { Drawing, RenderOptions } from '../../engine/type-module';
import { layoutTitle } from '../../kit/drawing/diagram-titles';
import { frameDrawing } from '../../kit/drawing/drawing-frame';
import { drawLabel } from '../../kit/drawing/label-drawing';
import { layoutLabel } from '../../kit/drawing/label-layout';
import { unwrappedWidth } from '../../kit/drawing/responsive-fitting';
import { wrapSvgDocument } from '../../kit/drawing/svg-document';
import type { InfoModel } from './model';

/** The version of the engine that users are told. */
const engineVersion = '1.13.0';
const titleGap = 8;

export function drawInfo(model: InfoModel, options: RenderOptions): Drawing {
  const { fontSize = 16, padding = 8 } = options;
  const measurer = measurerOf(options);
  const text = `Dravik v${engineVersion}`;
  const version = layoutLabel(text, false, measurer, fontSize, unwrappedWidth);
  const title = layoutTitle(model.title, measurer, fontSize, unwrappedWidth);
  const frame = frameDrawing(title, titleGap, padding, version.width, version.height);
  const { width, height } = frame;
  const attrs = ' class="dravik-version" fill="var(--_m)"';
  const body = frame.title + drawLabel(version, width / 2, frame.dy + version.height / 2, attrs);
  const svg = wrapSvgDocument('info', width, height, fontSize, options, model, body);
  return { svg, width, height, links: [] };
}
