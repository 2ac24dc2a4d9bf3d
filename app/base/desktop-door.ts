import type { WebDoor } from './web-door';

/** What the desktop shell says of a window that is not the main one. */
export interface ViewRecord {
  readonly kind: string;
  readonly tab?: string;
  readonly title?: string;
  readonly servantId?: string;
}

/** A servant as the shell knows it. */
export interface ShownServant {
  readonly id: string;
  readonly name: string;
}

/** What a bridge tells without being asked. */
export interface BridgeEvent {
  readonly event: string;
  readonly payload: unknown;
}

/** One of the desktop shell's bridges, as the page has it. A failed request is a sentence for the user. */
export interface ShellBridge {
  request(operation: string, input?: Readonly<Record<string, unknown>>): Promise<unknown>;
  onEvent(listener: (event: BridgeEvent) => void): () => void;
}

/** The desktop shell's own bridge. Members that only some shells have are optional. */
export interface VeskDesktop extends Partial<WebDoor> {
  readonly view?: ViewRecord;
  /** Tells the shell that the window may be shown. */
  ready(): Promise<void>;
  close(): Promise<void>;
  /** Opens another window. */
  open?(view: ViewRecord): Promise<void>;
  /** The windows beside the main one. */
  getWindows?(): Promise<readonly ViewRecord[]>;
  /** Hears of them whenever one opens or closes. */
  onWindows?(listener: (windows: readonly ViewRecord[]) => void): () => void;
  /** Colours the bar over the main window, and the symbols on it: "#rrggbb". */
  setTitleBar?(colours: { readonly color: string; readonly symbol: string }): Promise<void>;
  /** Sends what a topic tells to all windows. `window-topics.ts` is the way to it. */
  publish?(topic: string, value: unknown): Promise<void>;
  /** Hears what is sent to this window, and what was sent last before it was ready. */
  onState?(
    listener: (state: { readonly topic: string; readonly value: unknown }) => void,
  ): () => void;
  /** Tells who the servants are. Characters that stood on the desktop come back with that. */
  setServants?(servants: readonly ShownServant[]): Promise<void>;
  /** Opens or closes the window of a servant's character. */
  setMascotVisible?(servant: ShownServant, shown: boolean): Promise<void>;
  /** Opens or closes the window of captions. */
  captionWindow?(shown: boolean): Promise<void>;
  /** In a see-through character window: true lets clicks pass to what lies behind it. */
  mascotMouse?(through: boolean): Promise<void>;
  /** The pointer in the coordinates of a see-through character window, also outside it. */
  mascotDisplay?(): Promise<{ readonly x: number; readonly y: number }>;
  /** Hears where the pointer is over a window that lets clicks pass. */
  onMascotHover?(listener: (point: { readonly x: number; readonly y: number }) => void): () => void;
  /** Asks for prices, and works the user's paper account. `market-door.ts` is the way to it. */
  market?(operation: string, input?: Readonly<Record<string, unknown>>): Promise<unknown>;
  onMarket?(listener: (event: unknown) => void): () => void;
  /** Signs in through the system's browser. Resolves to a code for which the site begins a session here. */
  signIn?(authorize: string): Promise<unknown>;
  /** Hears why the shell is out of reach, when it is, and null when it was found again. */
  onTrouble?(listener: (reason: string | null) => void): () => void;
}

/** A change that the shell saw in a watched folder; without paths anything may have changed. */
export interface VaultNotice {
  readonly key: string;
  readonly token: string;
  readonly paths?: readonly string[] | null;
}

/** Vault folders and files, reached through a shell. */
export interface VeskVault {
  request(operation: string, input?: Readonly<Record<string, unknown>>): Promise<unknown>;
  onChange?(listener: (notice: VaultNotice) => void): () => void;
  /** Names the run of a shell that notes saves: it is another one after a new start. */
  run?(): string;
}

declare global {
  var veskDesktop: VeskDesktop | undefined;
  var veskVault: VeskVault | undefined;
}

/** The desktop shell, or nothing in a browser or on a phone. */
export const desktopShell = (): VeskDesktop | undefined => globalThis.veskDesktop;

/** The bridge to folders on disk that the desktop or phone shell offers, or nothing in a plain browser. */
export const vaultBridge = (): VeskVault | undefined => globalThis.veskVault;

/** True in the desktop's character, caption and tab windows, which never write what the device remembers. */
export const isSecondaryWindow = (): boolean => globalThis.veskDesktop?.view !== undefined;
