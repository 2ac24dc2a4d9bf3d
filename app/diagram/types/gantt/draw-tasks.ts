import { escapeSourceText, svgNum } from '../../engine/svg-text';
import type { DiagramLink, RenderOptions } from '../../engine/type-module';
import { drawBox } from '../../kit/drawing/box-drawing';
import { drawLabel } from '../../kit/drawing/label-drawing';
import { wrapLink } from '../../kit/drawing/safe-links';
import { roundedCornersStyle } from '../../kit/drawing/style-attributes';
import { criticalColor } from '../../kit/drawing/theme-variables';
import type { GanttModel, TaskTag } from './model';
import type { PlacedTask } from './placement';

const plateMargin = 4;

/**
 * Draws a task with its middle at the height `y`. `ground` is the colour of its section: a label beside the bar stands on
 * a plate of it, since the grid and the day's line lead under it.
 */
export function drawTask(
  placed: PlacedTask,
  y: number,
  barHeight: number,
  ground: string,
  { links: addresses }: GanttModel,
  options: RenderOptions,
  links: DiagramLink[],
): string {
  const { scheduled, label, labelX, isLabelInside } = placed;
  const { id, tags, clickable } = scheduled.task;
  const plateWidth = label.width + 2 * plateMargin;
  const plate =
    isLabelInside || label.height === 0
      ? ''
      : drawBox(
          labelX - plateWidth / 2,
          y - label.height / 2,
          plateWidth,
          label.height,
          ` rx="3" fill="${ground === 'none' ? 'var(--_bg)' : ground}"`,
        );
  const ink = inkOf(placed);
  const attrs = ` class="dravik-label"${ink && ` fill="${ink}"`}`;
  const content = plate + drawBar(placed, y, barHeight) + drawLabel(label, labelX, y, attrs);
  const address = addresses.get(id);
  const classes = [
    'dravik-task',
    statusOf(tags) && `dravik-${statusOf(tags)}`,
    tags.has('crit') && 'dravik-crit',
    tags.has('milestone') && 'dravik-milestone',
    clickable && 'dravik-clickable',
    !placed.bar && 'dravik-unscheduled',
  ];
  return (
    `<g class="${classes.filter(Boolean).join(' ')}" data-id="${escapeSourceText(id)}">` +
    `${address === undefined ? content : wrapLink(content, address, id, links, options)}</g>`
  );
}

const statusOf = (tags: ReadonlySet<TaskTag>) =>
  tags.has('active') ? 'active' : tags.has('done') ? 'done' : '';

function drawBar({ scheduled, bar }: PlacedTask, y: number, height: number): string {
  if (!bar) return '';
  const [left, right] = bar;
  const { tags } = scheduled.task;
  const status = statusOf(tags);
  const colour = tags.has('crit') ? criticalColor : 'var(--_c)';
  const fill = status === 'done' ? 'var(--_a)' : colour;
  const stroke = status === 'done' && !tags.has('crit') ? 'var(--_b)' : colour;
  const wash = status === 'active' ? ' fill-opacity="0.25"' : '';
  const paint = ` fill="${fill}"${wash} stroke="${stroke}"`;
  if (!tags.has('milestone')) {
    return drawBox(left, y - height / 2, right - left, height, paint + roundedCornersStyle);
  }
  const half = svgNum(height / 2);
  const d = `M${svgNum((left + right) / 2)},${svgNum(y - height / 2)}l${half},${half}l-${half},${half}l-${half},-${half}Z`;
  return `<path d="${d}"${paint} stroke-linejoin="round"/>`;
}

/** Nothing for the drawing's own ink. */
function inkOf({ scheduled, bar, isLabelInside }: PlacedTask): string {
  const status = statusOf(scheduled.task.tags);
  if (!bar || (!isLabelInside && status === 'done')) return 'var(--_m)';
  return isLabelInside && !status ? 'var(--_bg)' : '';
}
