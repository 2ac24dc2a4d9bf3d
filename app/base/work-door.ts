import type { Fields } from './fields';

/** A session of the coding agent on this computer. */
export interface WorkSession {
  readonly session: string;
  readonly title: string;
  /** What it was told to do last. */
  readonly prompt: string;
  /** The folder where it works. */
  readonly cwd: string;
  /** Where it runs: "desktop", "terminal" or "cli", when Vesk has started it. */
  readonly from: string;
  /** "running", "ended", or another word while it waits for the user. */
  readonly state: string;
  /** There is an answer that the user hasn't seen. */
  readonly unseen: boolean;
  readonly updatedAt: number;
  /** Its last answer. The state is "error", "aborted" or "refusal" when it stopped before its end. */
  readonly last?: { readonly text: string; readonly at: number; readonly state: string };
  /** Whether it takes what the user writes in Vesk. */
  readonly listening: boolean;
  /** How many such texts wait to be handed over. */
  readonly queued: number;
  /** Those that it never heard: it ended first. */
  readonly unheard?: string;
}

/** What a session waits for: an answer to questions, or leave to use a tool. */
export interface WorkAsk {
  readonly id: string;
  readonly session: string;
  /** "question", or another word for leave. */
  readonly kind: string;
  readonly tool: string;
  readonly input: unknown;
  /** The helper of the agent that asks, if it isn't the agent itself. */
  readonly agent?: string;
}

export interface WorkLinkStatus {
  /** Sessions reach Vesk. */
  readonly on: boolean;
  /** Where they reach it. */
  readonly url: string;
  /** The file that tells them so. */
  readonly file: string;
  /** The add-on stands in the agent's settings. */
  readonly installed: boolean;
  /** The folder of the add-on. */
  readonly modDir: string;
  /** The agent's settings file. */
  readonly settings: string;
  /** How many sessions are linked. */
  readonly sessions: number;
  /** What went wrong, as a sentence for the user. */
  readonly error: string;
}

/** What the user decides about an ask. "local" leaves it to the agent's own window. */
export type WorkAnswer =
  | { readonly answer: 'local' | 'deny' | 'allow' }
  | { readonly answer: 'answered'; readonly answers: Readonly<Record<string, string>> };

/**
 * The desktop shell's link to the coding agent. Of its events "status" holds the `status`, and every other one the
 * whole `list` of sessions with all `asks`.
 */
export interface VeskWork {
  request(operation: string, input?: Readonly<Record<string, unknown>>): Promise<unknown>;
  onEvent(listener: (event: Fields) => void): () => void;
}

declare global {
  var veskWork: VeskWork | undefined;
}

/** The link to the coding agent, or nothing where there is none. */
export const workBridge = (): VeskWork | undefined => globalThis.veskWork;
