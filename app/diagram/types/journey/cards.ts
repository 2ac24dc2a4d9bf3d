import { svgNum } from '../../engine/svg-text';
import { StyleBits, type TextMeasurer } from '../../engine/text-style';
import { drawBox, nodePaint } from '../../kit/drawing/box-drawing';
import type { LabelLayout } from '../../kit/drawing/label-types';
import { drawLeftLabel } from '../../kit/drawing/left-labels';
import { layoutPlainLabelHardWrap } from '../../kit/drawing/plain-labels';
import { roundedCornersStyle } from '../../kit/drawing/style-attributes';
import { seriesColor } from '../../kit/drawing/theme-variables';
import { drawFace } from './faces';
import { boxPadding, dotRadius, faceRadius, taskSize } from './layout-model';
import { actorsOf, type JourneyModel, type JourneyTask } from './model';

const narrowestCard = 140;
/** In wider ones the faces would stand far from the names. */
const widestCard = 360;
const cardGap = 16;
const headingMargin = 8;
/** What the face and the margins take of a card's width. */
const besideName = 72;
const faceDistance = 28;
/** A face with its score below it. */
const leastHeadHeight = 42;
const dotPlace = 16;
const personStart = 28;
const besidePerson = 44;
const leastPersonHeight = 16;
const personGap = 4;

/** Draws the tasks below each other, each with its face and its people. */
export function drawCards(
  model: JourneyModel,
  measurer: TextMeasurer,
  fontSize: number,
  available: number,
) {
  const size = taskSize(fontSize);
  const room = Math.max(narrowestCard, Math.min(available, widestCard));
  const actors = actorsOf(model);
  let svg = '';
  let width = 0;
  let y = 0;
  let section = '';
  for (const [index, task] of model.tasks.entries()) {
    if (task.section !== section) {
      section = task.section;
      const heading = layoutPlainLabelHardWrap(
        section,
        measurer,
        fontSize,
        room - 2 * headingMargin,
        StyleBits.bold,
      );
      const attrs = ' class="dravik-cluster-label" font-weight="var(--_hw)"';
      svg += drawLeftLabel(heading, headingMargin, y, attrs);
      width = Math.max(width, heading.width + 2 * headingMargin);
      y += heading.height && heading.height + headingMargin;
    }
    const card = layoutCard(task, room, measurer, size);
    svg += drawCard(card, index, y, size, actors);
    y += card.height;
    const next = model.tasks[index + 1];
    if (next?.section === section) {
      svg += `<path class="dravik-edge" d="M${svgNum(card.width / 2)},${svgNum(y)}v${cardGap}" stroke="var(--_l)"/>`;
    }
    if (next) y += cardGap;
    width = Math.max(width, card.width);
  }
  return { width, height: y, svg };
}

interface Card {
  readonly task: JourneyTask;
  readonly name: LabelLayout;
  /** The name's height, or the face's. */
  readonly headHeight: number;
  readonly people: readonly LabelLayout[];
  readonly width: number;
  readonly height: number;
}

const personHeight = ({ height }: LabelLayout) => Math.max(leastPersonHeight, height) + personGap;

function layoutCard(task: JourneyTask, room: number, measurer: TextMeasurer, size: number): Card {
  const name = layoutPlainLabelHardWrap(task.name, measurer, size, room - besideName);
  const people = task.people.map((person) =>
    layoutPlainLabelHardWrap(person, measurer, size, room - besidePerson),
  );
  const headHeight = Math.max(name.height, leastHeadHeight);
  const peopleHeight = people.reduce((sum, person) => sum + personHeight(person), 0);
  return {
    task,
    name,
    headHeight,
    people,
    width: Math.max(room, name.width + besideName),
    height: 2 * boxPadding.y + headHeight + peopleHeight,
  };
}

function drawCard(
  card: Card,
  index: number,
  top: number,
  size: number,
  actors: readonly string[],
): string {
  const { task, name, headHeight, people, width, height } = card;
  const headTop = top + boxPadding.y;
  const faceX = width - faceDistance;
  const box = drawBox(0, top, width, height, nodePaint(roundedCornersStyle));
  const fontSize = ` font-size="${size}"`;
  const title = drawLeftLabel(name, boxPadding.x, headTop, ` class="dravik-label"${fontSize}`);
  const score = Number.isNaN(task.score)
    ? ''
    : `<text class="dravik-journey-score"${fontSize} x="${svgNum(faceX)}" y="${svgNum(headTop + 2 * faceRadius + size)}" text-anchor="middle">${svgNum(task.score)}</text>`;
  let y = headTop + headHeight + personGap;
  const list = people.map((person, place) => {
    const middle = y + (personHeight(person) - personGap) / 2;
    y += personHeight(person);
    const colour = seriesColor(actors.indexOf(task.people[place] ?? ''));
    const dot = `<circle class="dravik-actor" cx="${dotPlace}" cy="${svgNum(middle)}" r="${dotRadius}" fill="${colour}"/>`;
    const attrs = ` class="dravik-journey-actor"${fontSize}`;
    return dot + drawLeftLabel(person, personStart, middle - person.height / 2, attrs);
  });
  return (
    `<g class="dravik-node dravik-journey-step" data-id="${index}">${box}${title}` +
    `${drawFace(task.score, faceX, headTop + faceRadius)}${score}${list.join('')}</g>`
  );
}
