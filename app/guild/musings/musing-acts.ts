import { journalPath } from '~/grammar/places';
import { insertAnswer } from '~/grammar/note-lines';
import { readVaultText, writeVaultText } from '~/vault/files/files';
import type { VaultSession } from '~/vault/session';
import { pageHost } from '~/workspace/seen-page';

import { longestSilence } from '../brains/ask-end';
import { GaveWay, whenQuiet } from '../brains/background-asks';
import { requestLocalChat } from '../brains/local-brain';
import { leastUsedInterest, pickInterests } from '../heart/interests';
import { markWantMet } from '../heart/wants';
import { seedOf } from '../people/servants-file';
import { journalSlice, readJournal } from './journal-reading';
import { notBegun, type Musing, type Outcome } from './musing';
import {
  nextMusing,
  noteAttempt,
  noteReadThrough,
  openQuestionFor,
  questionQuery,
  type ChosenAct,
} from './musing-choice';
import {
  answerPrompt,
  curiosityPrompt,
  journalReadPrompt,
  jotPrompt,
  pageNotePrompt,
  parseAnswer,
  parseCuriosityQuery,
  parseGroundedNote,
  parseJot,
  parseReadingNote,
  type MusingContext,
} from './musing-prompts';
import {
  addNotebookEntry,
  addSearchLog,
  notebookEntries,
  notebookFile,
  searchLogs,
  type NotebookEntry,
} from './notebook';
import { searchAndRead, type SearchRun } from './own-browsing';
import { revisePiece, writeAphorism, writePoem } from './poem-acts';

const longestTitle = 60;

const acts: Readonly<Record<ChosenAct, (musing: Musing) => Promise<Outcome>>> = {
  read: readTheJournal,
  browse,
  answer: answerQuestion,
  poem: writePoem,
  aphorism: writeAphorism,
  revise: revisePiece,
  jot,
};

/**
 * Lets a servant do something alone, if it longs to, and keeps what comes of it in its notebook. Null when nothing
 * does. Fails with `GaveWay` when the user speaks meanwhile or leaves the vault: then it is as if nothing had been begun.
 */
export async function runMusing(
  session: VaultSession,
  servantId: string,
  model: string,
  context: Omit<MusingContext, 'want'>,
  now: number,
): Promise<NotebookEntry | null> {
  const next = session.isOpen ? nextMusing(servantId, now) : null;
  if (!next) return null;
  const { want, act } = next;
  const ask = (prompt: string) =>
    whenQuiet(
      (signal) => requestLocalChat(model, prompt, { json: true, signal, timeout: longestSilence }),
      session,
    );
  const tryToAsk = (prompt: string) =>
    ask(prompt).catch((error: unknown) => {
      if (error instanceof GaveWay) throw error;
      return '';
    });
  const id = crypto.randomUUID();
  const musing = { session, servantId, context: { ...context, want: want.text }, now, id };
  let made: Outcome;
  try {
    made = await acts[act]({ ...musing, ask, tryToAsk });
  } catch (error) {
    if (!(error instanceof GaveWay)) noteAttempt(servantId, now);
    throw error;
  }
  if (made === notBegun) return null;
  noteAttempt(servantId, now);
  if (!made) return null;
  const entry = { ...made, id, servant: servantId, at: now, want: want.text };
  await notebookFile.update((file) => addNotebookEntry(file, entry), session);
  markWantMet(servantId, want.id, entry.share ?? '', now);
  return entry;
}

/** Notes down an article that the servant read, and what it said of it. */
export async function saveNewsEntry(
  session: VaultSession,
  servant: string,
  article: Pick<NotebookEntry, 'at' | 'want' | 'url' | 'query' | 'title' | 'text'>,
): Promise<void> {
  const entry = { ...article, id: crypto.randomUUID(), servant, act: 'news' } as const;
  await notebookFile.update((file) => addNotebookEntry(file, entry), session);
}

const entriesOf = ({ servantId }: Musing) => notebookEntries(notebookFile.store.get(), servantId);

async function readTheJournal(musing: Musing): Promise<Outcome> {
  const { session, servantId, context, now, ask } = musing;
  const date = new Date(now);
  const path = journalPath(date);
  const last = entriesOf(musing).find((entry) => entry.act === 'read' && entry.path === path);
  const slice = journalSlice(await readJournal(session, now), last?.upto ?? 0);
  if (!slice) {
    noteReadThrough(servantId, path);
    return notBegun;
  }
  const { body, upto, isContinued } = slice;
  const reply = await ask(journalReadPrompt(context, body, isContinued, last?.text ?? ''));
  const note = parseGroundedNote(reply, body);
  const title = `${date.getMonth() + 1}/${date.getDate()} 일지`;
  return (
    note && { act: 'read', path, upto, title, text: note.text, share: note.share || undefined }
  );
}

async function browse(musing: Musing): Promise<Outcome> {
  const { servantId, context, ask, tryToAsk } = musing;
  const recent = searchLogs(notebookFile.store.get(), servantId)
    .slice(0, 8)
    .map((log) => log.query);
  const interest = leastUsedInterest(pickInterests(seedOf(servantId)), recent);
  const query = parseCuriosityQuery(await ask(curiosityPrompt(context, recent, interest)), recent);
  const run = query === null ? null : await searchAndRead(ask, query, context.name);
  if (query === null || !run) return null;
  const { page } = run;
  const note =
    page && parseReadingNote(await tryToAsk(pageNotePrompt(context, query, page)), page.text);
  await logSearch(musing, query, run, note ? null : '읽고 남길 만한 생각이 나지 않았다');
  if (!page || !note) return null;
  const title = (page.title || query).slice(0, longestTitle);
  return {
    act: 'browse',
    url: page.url,
    query,
    title,
    text: note.text,
    share: note.share || undefined,
  };
}

/** Keeps what the servant searched for. `why`: what kept an entry from coming of the page; null for nothing. */
async function logSearch(
  { session, servantId, context, now, id }: Musing,
  query: string,
  { page, steps, url, title, why: noPage = '읽을 만한 글이 없었다' }: SearchRun,
  why: string | null,
): Promise<void> {
  const end = why === null ? { entry: id } : { why: page ? why : noPage };
  const log = { servant: servantId, name: context.name, at: now, query, steps, url, title, ...end };
  const logId = crypto.randomUUID();
  await notebookFile.update((file) => addSearchLog(file, { ...log, id: logId }), session);
}

async function answerQuestion(musing: Musing): Promise<Outcome> {
  const { session, servantId, context, now, ask, tryToAsk } = musing;
  const question = openQuestionFor(servantId, now);
  if (!question) return notBegun;
  const { path, title } = question;
  const query = questionQuery(title);
  const run = await searchAndRead(ask, query, context.name);
  if (!run) return null;
  const { page } = run;
  const answer = page && parseAnswer(await tryToAsk(answerPrompt(context, title, page)), page.text);

  const writeDown = async (text: string, url: string): Promise<string | null> => {
    const host = pageHost(url);
    const file = await readVaultText(path, session).catch(() => null);
    const source = host === '' ? '' : ` (${host})`;
    const next = file && insertAnswer(file.text, question, text + source, context.name);
    if (!file || next === null) return '물음 줄이 그 사이 바뀌었거나 답이 이미 났다';
    return writeVaultText(path, next, file.hash, session).then(
      () => null,
      () => '물음이 있는 노트가 그 사이 바뀌었다',
    );
  };
  const why =
    page && answer ? await writeDown(answer.text, page.url) : '페이지에서 답을 찾지 못했다';
  await logSearch(musing, query, run, why);
  if (!page || !answer || why !== null) return null;
  return {
    act: 'answer',
    path,
    url: page.url,
    query,
    title: title.slice(0, longestTitle),
    text: answer.text,
    share: answer.share || undefined,
  };
}

async function jot(musing: Musing): Promise<Outcome> {
  const recent = entriesOf(musing)
    .filter(({ act }) => act === 'jot')
    .slice(0, 6)
    .map(({ title }) => title);
  const found = parseJot(await musing.ask(jotPrompt(musing.context, recent)), recent);
  return found && { act: 'jot', ...found, share: found.share || undefined };
}
