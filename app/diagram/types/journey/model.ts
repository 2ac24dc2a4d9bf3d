import type { DocumentTexts } from '../../kit/reading/document-texts';

export interface JourneyModel extends DocumentTexts {
  readonly type: 'journey';
  /** The section of the tasks to come. */
  section: string;
  readonly tasks: JourneyTask[];
}

export interface JourneyTask {
  readonly name: string;
  /** How well it went, from 1 to 5; NaN when nobody knows. */
  readonly score: number;
  readonly people: readonly string[];
  readonly section: string;
}

export const newJourneyModel = (): JourneyModel => ({ type: 'journey', section: '', tasks: [] });

/** `data` holds the score and, behind a colon, names with commas between them. */
export function addTask({ tasks, section }: JourneyModel, name: string, data: string): void {
  const [score = '', people = ''] = data.split(':');
  const names = people.split(',').map((person) => person.trim());
  tasks.push({ name, score: scoreOf(score), people: names.filter(Boolean), section });
}

function scoreOf(text: string): number {
  const score = Number(text);
  return Number.isNaN(score) ? score : Math.max(1, Math.min(score, 5));
}

/** All who take part, in an order that doesn't change when tasks do. */
export const actorsOf = ({ tasks }: JourneyModel): readonly string[] =>
  [...new Set(tasks.flatMap(({ people }) => people))].toSorted();
