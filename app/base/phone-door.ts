/** Requests to the phone shell. */
export interface VeskMobile {
  request(action: string, input?: Readonly<Record<string, unknown>>): Promise<unknown>;
}

declare global {
  var veskMobile: VeskMobile | undefined;
}

/** The phone shell, or nothing elsewhere. */
export const phoneShell = (): VeskMobile | undefined => globalThis.veskMobile;
