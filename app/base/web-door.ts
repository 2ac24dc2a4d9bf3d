/** Where the web tab is. Without a page, url is "". */
export interface WebTabState {
  readonly url: string;
  readonly title: string;
  /** Whether there is a page to go back or forward to. */
  readonly back: boolean;
  readonly forward: boolean;
  readonly loading: boolean;
  /** Whether the site hasn't answered yet: what shows is still the page before. */
  readonly waiting?: boolean;
}

/** What can be read on a page. */
export interface WebPage {
  readonly url: string;
  readonly title: string;
  /** What the user selected. */
  readonly selection: string;
  /** What the page says of itself. */
  readonly description: string;
  /** The visible text, or with `cut` its beginning. */
  readonly text: string;
  readonly cut: boolean;
}

/** The web tab, as the desktop shell offers it. */
export interface WebDoor {
  /**
   * Works the user's page, or with `play: true` the one on which servants browse by themselves. A failure is a
   * sentence for the user.
   */
  web(operation: string, input?: Readonly<Record<string, unknown>>): Promise<unknown>;
  /** Hears of the user's page: "state" comes with a `WebTabState`. */
  onWeb(
    listener: (event: { readonly event: string; readonly payload: unknown }) => void,
  ): () => void;
}
