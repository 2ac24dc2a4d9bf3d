const crisis = /죽고\s*싶|사라지고\s*싶|자해|살기\s*싫/;

/** Whether somebody may be in danger. Then nobody jokes, teases or sulks. */
export const isCryForHelp = (message: string): boolean => crisis.test(message);
