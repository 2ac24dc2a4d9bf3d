import { mkdir, readFile, realpath, rm } from 'node:fs/promises';
import { dirname } from 'node:path';

import { fieldsOf, textOf } from '~/base/fields';

import { addToList, takeOut, type JsonPath } from './json-lists';
import { createFile, hasCode, replaceFile } from '../whole-file';

/** A command that the agent runs when something happens in a session. */
export interface AgentHook {
  readonly event: string;
  /** Fields of the agent's own: "command" and others. */
  readonly hook: Readonly<Record<string, unknown>> & { readonly command: string };
}

/** A settings text, with the lists and records in it that only our hooks needed. Without a file, null. */
export interface LinkedSettings {
  readonly text: string | null;
  readonly made: readonly JsonPath[];
}

const listOf = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);

/** Adds the hooks that aren't there yet. `mark` stands in the commands of ours and in no others. */
export function linkSettings(
  { text, made }: LinkedSettings,
  hooks: readonly AgentHook[],
  mark: string,
): LinkedSettings {
  const there = text === null ? [] : oursIn(text, mark).map(({ hook }) => JSON.stringify(hook));
  const wanted = hooks.map(({ hook }) => JSON.stringify(hook));
  if (there.toSorted().join() === wanted.toSorted().join()) return { text, made };
  const clean = unlinkSettings({ text, made }, mark);
  let next = clean ?? '{\n}\n';
  const added: JsonPath[] = clean === null ? [[]] : [];
  for (const { event, hook } of hooks) {
    const longer = addToList(next, ['hooks', event], { hooks: [hook] });
    next = longer.text;
    added.push(...longer.made);
  }
  return { text: next, made: added };
}

/** Takes out our hooks and what only they needed. Whatever the user wrote stays, letter by letter. */
export function unlinkSettings({ text, made }: LinkedSettings, mark: string): string | null {
  if (text === null) return null;
  let rest = text;
  for (let ours = oursIn(rest, mark)[0]; ours; ours = oursIn(rest, mark)[0]) {
    rest = takeOut(rest, ours.path);
  }
  for (const path of made.toReversed()) {
    const value = path.reduce<unknown>((inner, name) => fieldsOf(inner)[name], JSON.parse(rest));
    if (typeof value !== 'object' || value === null || Object.keys(value).length > 0) continue;
    if (path.length === 0) return null;
    rest = takeOut(rest, path);
  }
  return rest;
}

interface OwnHook {
  readonly hook: unknown;
  readonly path: readonly (string | number)[];
}

/** Our hooks. They stand in groups, which others may have joined. */
function oursIn(text: string, mark: string): readonly OwnHook[] {
  const isOurs = (hook: unknown) => textOf(fieldsOf(hook).command).includes(mark);
  const events = Object.entries(fieldsOf(fieldsOf(JSON.parse(text)).hooks));
  return events.flatMap(([event, groups]) =>
    listOf(groups).flatMap((group, at) => {
      const hooks = listOf(fieldsOf(group).hooks);
      const path = ['hooks', event, at];
      return hooks.flatMap((hook, place) =>
        isOurs(hook)
          ? [{ hook, path: hooks.every(isOurs) ? path : [...path, 'hooks', place] }]
          : [],
      );
    }),
  );
}

/** Changes the file in one step, unless that changes nothing. Without a file the text is null, before and after. */
export async function changeSettings(
  file: string,
  change: (text: string | null) => string | null,
  tries = 3,
): Promise<void> {
  // Some users keep their settings elsewhere, and have a link here.
  const place = await realpath(file).catch(() => file);
  const before = await readText(place);
  const after = change(before);
  if (after === before) return;
  let isOutdated = false;
  const check = async () => {
    isOutdated = (await readText(place)) !== before;
    if (isOutdated) throw new Error('The settings have changed.');
  };
  try {
    if (after === null) {
      await check();
      await rm(place);
    } else if (before === null) {
      await mkdir(dirname(place), { recursive: true });
      await createFile(place, Buffer.from(after), 0o600);
    } else await replaceFile(place, Buffer.from(after), check);
  } catch (error) {
    // The agent writes them, too.
    if (tries === 0 || !(isOutdated || hasCode(error, 'EEXIST'))) throw error;
    await changeSettings(file, change, tries - 1);
  }
}

export async function readText(place: string): Promise<string | null> {
  const bytes = await readFile(place).catch((error: unknown) => {
    if (hasCode(error, 'ENOENT')) return null;
    throw error;
  });
  // Letters that can't be read couldn't be written back.
  return bytes && new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(bytes);
}
