import { svgNum } from '../../engine/svg-text';
import { faceRadius } from './layout-model';

const mouths = {
  happy: 'M-5,2A6,6 0 0 0 5,2',
  neutral: 'M-4.5,4.5H4.5',
  sad: 'M-5,6.5A6,6 0 0 1 5,6.5',
};

/** A face that says how a task went: happy above 3, sad below, neutral when nobody knows. */
export function drawFace(score: number, x: number, y: number): string {
  const mood = score > 3 ? 'happy' : score < 3 ? 'sad' : 'neutral';
  const eye = (side: number) => `<circle cx="${3.6 * side}" cy="-2.8" r="1.3"/>`;
  return (
    `<g class="dravik-face dravik-face-${mood}" transform="translate(${svgNum(x)},${svgNum(y)})">` +
    `<circle r="${faceRadius}" fill="var(--_bg)" stroke="var(--_l)"/>` +
    `<g fill="var(--_l)">${eye(-1)}${eye(1)}</g>` +
    `<path d="${mouths[mood]}" fill="none" stroke="var(--_l)" stroke-linecap="round"/></g>`
  );
}
