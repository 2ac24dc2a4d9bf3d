import type { ShellBridge } from '~/base/desktop-door';
import { minute } from '~/base/durations';
import { servantHost } from '~/base/servant-door';

import type { ServantRecord } from '../people/servant-record';
import { canAnswer, localBrain, localModels } from './local-brain';

const keepFor = minute;
const known = new WeakMap<
  ShellBridge,
  { readonly at: number; readonly ids: Promise<readonly string[]> }
>();

async function readIds(): Promise<readonly string[]> {
  const { running, models } = await localModels();
  return running ? models.map(({ id }) => id).filter(canAnswer) : [];
}

/**
 * The model of this computer with which a servant thinks beside the talk: its own if it has one, otherwise
 * the first. Null when there is none, and asking would cost the user something.
 */
export async function pickThinkingModel({
  agentId,
  model,
}: Pick<ServantRecord, 'agentId' | 'model'>): Promise<string | null> {
  const host = servantHost();
  if (!host) return null;
  const now = Date.now();
  const last = known.get(host);
  const list = last && now - last.at < keepFor ? last : { at: now, ids: readIds() };
  known.set(host, list);
  const ids = await list.ids;
  const isOwn = agentId === localBrain.id && ids.includes(model);
  return isOwn ? model : (ids[0] ?? null);
}
