import { bridgeErrorText, errorText } from '~/base/error-text';
import { createStore } from '~/base/store';

import type { ServantRecord } from '../people/servant-record';

/** One turn of a conversation, as a model takes it. */
export interface ChatMessage {
  readonly role: 'system' | 'user' | 'assistant';
  readonly content: string;
}

export interface AskOptions {
  /** Empty for the brain's own choice; so is `reasoning`. */
  readonly model: string;
  readonly reasoning: string;
  readonly prompt: string;
  /** The same as `prompt`, as a conversation. Only the local brain takes it. */
  readonly messages?: readonly ChatMessage[];
  /** Asks for one JSON object. */
  readonly json?: boolean;
  /** Hears the whole text so far, whenever it has grown. */
  readonly onText?: (text: string) => void;
  readonly signal?: AbortSignal;
  /** After so many ms the ask fails: of local brains without a new letter, of others altogether. */
  readonly timeout?: number;
}

export interface ModelOption {
  readonly id: string;
  readonly name: string;
  readonly description: string;
  readonly reasoningLevels: readonly string[];
  readonly defaultReasoning: string;
}

export interface BrainModels {
  readonly available: boolean;
  /** Why it isn't available. */
  readonly error: string;
  readonly defaultModel: string;
  readonly defaultReasoning: string;
  readonly modelOptions: readonly ModelOption[];
}

interface BrainTraits {
  /** Each use costs the user money or part of a quota. */
  readonly metered: boolean;
  /** Reliably writes the marks that a reply is to carry. */
  readonly followsMarks: boolean;
  /** Runs on this computer. */
  readonly local: boolean;
}

/** What answers for a servant: a language model, reached through the desktop shell. */
export interface Brain {
  readonly id: string;
  readonly name: string;
  /** A line below the name, where brains are chosen. */
  readonly note: string;
  readonly traits: BrainTraits;
  /** It may well answer without telling which models it has. */
  readonly hidesModels?: true;
  /** Whether this window can reach it. */
  ready(): boolean;
  /** Never fails: what can't be had is told in the answer. `refresh` asks anew. */
  models(refresh: boolean): Promise<BrainModels>;
  ask(options: AskOptions): Promise<string>;
  /** Has a model loaded before it is asked. */
  warm?(model: string): void;
}

export const noModels = (error: string): BrainModels => ({
  available: false,
  error,
  defaultModel: '',
  defaultReasoning: '',
  modelOptions: [],
});

const registered = createStore<ReadonlyMap<string, Brain>>(new Map());

export const onBrainsChanged = registered.subscribe;

/** Enters a brain, in the place of one with the same id. Returns how to take it out again. */
export function registerBrain(brain: Brain): () => void {
  registered.set((brains) => new Map(brains).set(brain.id, brain));
  return () => {
    registered.set((brains) => {
      if (brains.get(brain.id) !== brain) return brains;
      return new Map([...brains].filter(([id]) => id !== brain.id));
    });
  };
}

export const allBrains = (): readonly Brain[] => [...registered.get().values()];
export const brainById = (id: string): Brain | undefined => registered.get().get(id);

/** What a servant's record says of its brain. */
type Thinker = Pick<ServantRecord, 'agentId' | 'model' | 'reasoning'>;

const usualBrain = 'claude';

export const brainIdOf = ({ agentId }: Thinker): string =>
  brainById(agentId) ? agentId : usualBrain;

/**
 * What was chosen for the servant, as far as it holds here: the brain that stands in for one which is gone, or is
 * on another computer, doesn't know the other's models.
 */
export function brainChoice(servant: Thinker): Thinker {
  const agentId = brainIdOf(servant);
  const { model, reasoning } = servant;
  return agentId === servant.agentId
    ? { agentId, model, reasoning }
    : { agentId, model: '', reasoning: '' };
}

/** The servant's brain, or what stands in for one that this window doesn't have. */
export const brainOf = (servant: Thinker): Brain | undefined =>
  brainById(brainIdOf(servant)) ?? allBrains()[0];

const noTraits: BrainTraits = { metered: false, followsMarks: false, local: false };

export const brainTraits = (servant: Thinker): BrainTraits => brainOf(servant)?.traits ?? noTraits;

/** Whether servants can answer in this window. */
export const desktopTalk = (): boolean => allBrains().some((brain) => brain.ready());

/** Asks the servant's brain with the model that was chosen for it. */
export async function askBrain(
  servant: Thinker,
  prompt: string,
  options: Omit<AskOptions, 'model' | 'reasoning' | 'prompt'> = {},
): Promise<string> {
  const brain = brainOf(servant);
  if (!brain?.ready()) {
    throw new Error(`${brain?.name ?? 'Claude'} 두뇌는 데스크톱 앱에서만 써요.`);
  }
  const { model, reasoning } = brainChoice(servant);
  return brain.ask({ ...options, model, reasoning, prompt });
}

/** Has the servant's model loaded, as when its room opens. */
export function warmBrain(servant: Thinker): void {
  const brain = brainOf(servant);
  if (brain?.ready()) brain.warm?.(brainChoice(servant).model);
}

/** Why a brain that this window can reach has nothing to answer with; empty when it has. `refresh` asks anew. */
export async function brainTrouble(id: string, refresh: boolean): Promise<string> {
  const brain = brainById(id);
  if (!brain?.ready() || brain.hidesModels) return '';
  const { available, error } = await brain.models(refresh);
  if (available) return '';
  return error.startsWith(brain.name) ? error : `${brain.name} 두뇌를 쓸 수 없어요. ${error}`;
}

/** What a brain's failure says to the user. */
export const brainErrorText = (error: unknown, otherwise = '두뇌를 부르지 못했어요.'): string =>
  errorText(bridgeErrorText(error)).trim() || otherwise;

/** The first line of a failure's reason, short enough to stand in a talk. */
export function oneLine(text: string): string {
  const line = text.trim().split('\n', 1).join('').trim();
  return line.length > 200 ? `${line.slice(0, 199)}…` : line;
}

/** What answers for a servant, in a few letters: a local model by its own name. */
export function brainLabel(servant: Thinker): string {
  const brain = brainOf(servant);
  return (brain?.traits.local && brainChoice(servant).model) || (brain?.name ?? '');
}

export function brainLabelWithModel(servant: Thinker): string {
  const { model } = brainChoice(servant);
  const isNamed = model === '' || brainTraits(servant).local;
  return isNamed ? brainLabel(servant) : `${brainLabel(servant)} · ${model}`;
}
