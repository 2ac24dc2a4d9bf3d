declare global {
  /** Drawn by whoever asks first: the desktop shell's own script runs before the application. */
  var veskWindow: string | undefined;
}

/** Names this page among all windows, for as long as it is loaded. */
export const windowId = (): string => (globalThis.veskWindow ??= crypto.randomUUID());
