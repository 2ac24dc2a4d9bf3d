/** Requests to the phone shell. */
export interface VeskMobile {
  request(action: string, input?: Readonly<Record<string, unknown>>): Promise<unknown>;
}

/** The port over which the page and the phone's own side send each other texts. */
export interface NativePort {
  postMessage(text: string): void;
  onmessage: ((event: { readonly data: unknown }) => void) | null;
}

declare global {
  var veskMobile: VeskMobile | undefined;
  /** Stands in the page from the beginning, inside the phone shell. */
  var VeskNative: NativePort | undefined;
}

/** The phone shell, or nothing elsewhere. */
export const phoneShell = (): VeskMobile | undefined => globalThis.veskMobile;
