/** Which build of the application this is. Texts that the build could not learn are empty. */
interface BuildRecord {
  /** How many revisions of the sources led to it. */
  readonly build: string;
  /** The last of them. */
  readonly hash: string;
  /** The day of the build, such as "2027.01.31". */
  readonly date: string;
}

declare global {
  /** The build writes it into the page, where the shells read it too. */
  var VESK_BUILD: BuildRecord | undefined;
}

/** The record of this build, or nothing where no build made the page. */
export const buildRecord = (): BuildRecord | undefined => globalThis.VESK_BUILD;
