import { svgNum } from '../../engine/svg-text';

/** Path data with its numbers written as SVG wants them: path`M${x},${y}H${right}`. */
export const path = (commands: TemplateStringsArray, ...numbers: readonly number[]): string =>
  String.raw({ raw: commands }, ...numbers.map(svgNum));
