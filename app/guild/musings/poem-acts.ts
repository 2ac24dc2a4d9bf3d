import { chooseBestPoem } from './poem-choice';
import { aphorismThoughts, poemMaterial } from './poem-material';
import {
  aphorismPrompt,
  parseDraft,
  parseRevision,
  pickForm,
  poemPrompt,
  revisionPrompt,
} from './poem-prompts';
import { pickPoemToRevise, revisePoem } from './poem-revision';
import { addPoem, listPoems, poemKind, poemsFile, type Poem, type PoemKind } from './poems';
import { notBegun, type Musing, type Outcome } from './musing';

const drafts = 5;

/** Asks several times for the same, and keeps what can be read. */
async function askForDrafts<Draft>(
  { tryToAsk }: Musing,
  prompt: string,
  parse: (reply: string) => Draft | null,
): Promise<readonly Draft[]> {
  const found: Draft[] = [];
  for (let count = 0; count < drafts; count++) {
    const draft = parse(await tryToAsk(prompt));
    if (draft) found.push(draft);
  }
  return found;
}

/** What a servant writes in verse, one of several drafts. */
export async function writePoem(musing: Musing): Promise<Outcome> {
  const { session, servantId, context, now } = musing;
  const recent = recentPoems(servantId, 'poem');
  const material = await poemMaterial(session, now);
  const form = pickForm(
    Math.random(),
    recent.map(({ lens = '' }) => lens),
  );
  return keepBest(musing, 'poem', poemPrompt(context, material, form), [material.text], {
    seed: material.text.slice(0, 120) || undefined,
    lens: form.id,
  });
}

export async function writeAphorism(musing: Musing): Promise<Outcome> {
  const thoughts = aphorismThoughts(musing.servantId);
  const prompt = aphorismPrompt(musing.context, thoughts);
  return keepBest(musing, 'aphorism', prompt, thoughts, { kind: 'aphorism' });
}

const recentPoems = (servantId: string, kind: PoemKind): readonly Poem[] =>
  listPoems(poemsFile.store.get(), servantId, kind).slice(0, 8);

/** Has several pieces written, and keeps the best. `given`: what the servant was handed for it. */
async function keepBest(
  musing: Musing,
  kind: PoemKind,
  prompt: string,
  given: readonly string[],
  more: Pick<Poem, 'seed' | 'lens' | 'kind'>,
): Promise<Outcome> {
  const { session, servantId, context, now, id } = musing;
  const taken = recentPoems(servantId, kind).map(({ title }) => title);
  const found = await askForDrafts(musing, prompt, (reply) => parseDraft[kind](reply, taken));
  const best = await chooseBestPoem(servantId, found, [context.want, ...given], { kind });
  if (!best) return null;
  const { title, text, share } = best;
  const poem = { id, servant: servantId, name: context.name, at: now, title, text, ...more };
  await poemsFile.update((file) => addPoem(file, poem), session);
  return { act: kind, title, text, share: share || undefined };
}

/** Reads an old piece again and writes it anew. */
export async function revisePiece(musing: Musing): Promise<Outcome> {
  const { session, servantId, context, now } = musing;
  const poem = pickPoemToRevise(servantId, now, Math.random());
  if (!poem) return notBegun;
  const kind = poemKind(poem);
  const revision = await revisePoem(
    session,
    poem,
    (body) =>
      askForDrafts(musing, revisionPrompt(context, poem, kind, body), (reply) =>
        parseRevision(reply, kind, body),
      ),
    now,
  );
  if (!revision) return null;
  const { text, what } = revision;
  return { act: 'revise', title: poem.title, text, query: what || undefined, path: poem.kept };
}
