import { errorText } from './error-text';

/** The name of a plug-in's script in error messages and debuggers. White space would end it. */
export const modeScriptName = (folder: string): string =>
  `vesk-mode://${folder.replaceAll(/\s/g, encodeURIComponent)}/main.js`;

const scriptLine = /vesk-mode:\/\/(.*?\/main\.js:\d+)/;

/** The script of a plug-in, and the line in it, where a failure arose; nothing when no plug-in had a part in it. */
export const placeInMode = (error: unknown): string | undefined =>
  scriptLine.exec((error instanceof Error && error.stack) || '')?.[1];

/** What a plug-in's failure says, and where in its script it arose. */
export function modeErrorText(error: unknown): string {
  const place = placeInMode(error);
  return place ? `${errorText(error)} (${place})` : errorText(error);
}
