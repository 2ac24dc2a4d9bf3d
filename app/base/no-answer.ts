const failureName = 'NoAnswerError';

/** The failure of a request that was sent and never answered. */
export const noAnswer = (text: string): Error =>
  Object.assign(new Error(text), { name: failureName });

/** True when nobody knows whether a change was made: it may have reached the file, or still will. */
export const isUnanswered = (error: unknown): boolean =>
  error instanceof Error && error.name === failureName;
