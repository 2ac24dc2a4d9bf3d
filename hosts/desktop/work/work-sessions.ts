import { randomUUID } from 'node:crypto';

import { fieldsOf, isRecord, textOf, type Fields } from '~/base/fields';
import type { WorkAsk, WorkSession } from '~/base/work-door';

import { readRecord } from '../senses/agent-records';
import type { AgentLine, AgentNews } from './work-endpoint';

/** How many sessions that have ended are still listed. */
const mostEnded = 5;

interface OpenAsk extends WorkAsk {
  readonly line: AgentLine;
}

/** The agent's sessions as their add-ons tell of them, what they ask, and what the user wants them to do next. */
export class WorkSessions {
  readonly #sessions = new Map<string, WorkSession>();
  readonly #asks = new Map<string, OpenAsk>();
  /** Add-ons that wait for a wish, by session. */
  readonly #listeners = new Map<string, AgentLine>();
  readonly #wishes = new Map<string, readonly string[]>();
  readonly #onChange: () => void;

  constructor(onChange: () => void) {
    this.#onChange = onChange;
  }

  list(): { readonly list: readonly WorkSession[]; readonly asks: readonly WorkAsk[] } {
    const asks = Array.from(this.#asks.values(), ({ line: _line, ...ask }): WorkAsk => ask);
    return { list: [...this.#sessions.values()], asks };
  }

  /** What an add-on tells. Each one gets an answer, or is gone before. */
  hear({ input, from, listens }: AgentNews, line: AgentLine): void {
    const id = textOf(input.session_id);
    if (id === '') return line.end();
    const cwd = textOf(input.cwd);
    const isBack = input.hook_event_name === 'SessionStart' && this.#hasEnded(id);
    this.#change(id, { from, ...(cwd && { cwd }), ...(isBack && { state: 'open' }) });
    if (listens) this.#listen(id, line);
    else if (input.hook_event_name === 'PermissionRequest') this.#ask(id, input, line);
    else {
      line.end();
      this.#follow(id, input);
    }
    void this.#readTitle(id, textOf(input.transcript_path));
  }

  /** Tells the agent what the user decided. False when that was settled before, or says nothing. */
  answer({ id, answer, answers }: Fields): boolean {
    const ask = this.#asks.get(textOf(id));
    const decision = ask && decide(ask, answer, answers);
    if (!ask || decision === undefined) return false;
    this.#asks.delete(ask.id);
    ask.line.end(decision ? { output: permission(decision) } : undefined);
    this.#onChange();
    return true;
  }

  /** Keeps what the user wants until the session has ended what it does. Fails with a sentence for the user. */
  send(id: string, wish: string): void {
    const session = this.#sessions.get(id);
    if (!session || session.state === 'ended') throw new Error('끝난 세션이에요.');
    if (!session.listening) throw new Error('이 세션은 지금 말을 받지 않아요.');
    if (wish.trim() === '') throw new Error('보낼 말이 없어요.');
    this.#wishes.set(id, [...(this.#wishes.get(id) ?? []), wish]);
    this.#handOver(id);
  }

  /** The user has seen the session's answer. */
  see(id: string): void {
    if (this.#sessions.get(id)?.unseen) this.#change(id, { unseen: false });
  }

  /** The link is ended: nobody tells any more how these go on. */
  forget(): void {
    for (const kept of [this.#sessions, this.#asks, this.#listeners, this.#wishes]) kept.clear();
    this.#onChange();
  }

  #follow(id: string, input: Fields): void {
    const at = Date.now();
    const event = input.hook_event_name;
    const isRunning = this.#sessions.get(id)?.state === 'running';
    if (event === 'UserPromptSubmit') {
      this.#change(id, { state: 'running', prompt: textOf(input.prompt), unseen: false });
    } else if (event === 'Stop') {
      const last = { text: textOf(input.last_assistant_message), at, state: 'done' };
      // It still listens if it has begun to anew.
      const listening = this.#listeners.has(id);
      this.#change(id, { state: 'open', unseen: true, last, listening });
      this.#handOver(id);
    } else if (event === 'Notification' && isRunning && input.notification_type === 'idle_prompt') {
      // The user has stopped it: agents don't tell that by themselves.
      this.#change(id, { state: 'open', last: { text: '', at, state: 'aborted' } });
      this.#handOver(id);
    } else if (event === 'SessionEnd') this.#end(id);
  }

  #end(id: string): void {
    const unheard = this.#wishes.get(id)?.join('\n\n');
    this.#wishes.delete(id);
    this.#listeners.get(id)?.end();
    this.#listeners.delete(id);
    this.#change(id, {
      state: 'ended',
      unseen: false,
      listening: false,
      queued: 0,
      ...(unheard && { unheard }),
    });
    const ended = [...this.#sessions.values()].filter(({ state }) => state === 'ended');
    const old = ended.toSorted((one, other) => other.updatedAt - one.updatedAt).slice(mostEnded);
    for (const { session } of old) this.#sessions.delete(session);
    if (old.length > 0) this.#onChange();
  }

  #ask(session: string, input: Fields, line: AgentLine): void {
    const tool = textOf(input.tool_name);
    const agent = textOf(input.agent_type);
    const id = randomUUID();
    const kind = tool === 'AskUserQuestion' ? 'question' : 'permission';
    const ask = { id, session, kind, tool, input: input.tool_input, ...(agent && { agent }) };
    this.#asks.set(id, { ...ask, line });
    line.onGone(() => {
      if (this.#asks.delete(id)) this.#onChange();
    });
    this.#onChange();
  }

  #hasEnded(id: string): boolean {
    return this.#sessions.get(id)?.state === 'ended';
  }

  #listen(id: string, line: AgentLine): void {
    if (this.#hasEnded(id)) return line.end();
    this.#listeners.get(id)?.end();
    this.#listeners.set(id, line);
    line.onGone(() => {
      if (this.#listeners.get(id) !== line) return;
      this.#listeners.delete(id);
      // While it works it brings another one, when it has ended.
      if (this.#sessions.get(id)?.state !== 'running') this.#change(id, { listening: false });
    });
    this.#change(id, { listening: true });
    this.#handOver(id);
  }

  #handOver(id: string): void {
    const wishes = this.#wishes.get(id) ?? [];
    const listener = this.#listeners.get(id);
    if (listener && wishes.length > 0 && this.#sessions.get(id)?.state !== 'running') {
      const wish = wishes.join('\n\n');
      this.#wishes.delete(id);
      this.#listeners.delete(id);
      listener.end({ wish });
      this.#change(id, { state: 'running', prompt: wish, unseen: false, queued: 0, unheard: '' });
    } else if (wishes.length > 0) this.#change(id, { queued: wishes.length });
  }

  /** The agent names its sessions in its records only. */
  async #readTitle(id: string, record: string): Promise<void> {
    if (record === '') return;
    const turn = await readRecord(record, Date.now());
    const session = this.#sessions.get(id);
    if (!turn || !session) return;
    const { last } = session;
    const isSilent = last?.text === '' && last.state === 'done';
    const title = turn.title || session.title;
    if (title === session.title && !isSilent) return;
    this.#sessions.set(id, {
      ...session,
      title,
      ...(isSilent && { last: { ...last, text: turn.said } }),
    });
    this.#onChange();
  }

  #change(id: string, news: Partial<WorkSession>): void {
    const before: WorkSession = this.#sessions.get(id) ?? {
      session: id,
      title: '',
      prompt: '',
      cwd: '',
      from: '',
      state: 'open',
      unseen: false,
      updatedAt: 0,
      listening: false,
      queued: 0,
    };
    // From then on it has worked, waited or been at its end.
    const updatedAt = news.state || before.updatedAt === 0 ? Date.now() : before.updatedAt;
    this.#sessions.set(id, { ...before, updatedAt, ...news });
    this.#onChange();
  }
}

/** What the agent hears: null leaves it to its own window, nothing stands for no decision at all. */
function decide(
  { kind, input }: WorkAsk,
  answer: unknown,
  answers: unknown,
): Fields | null | undefined {
  if (answer === 'local') return null;
  if (answer === 'deny') return { behavior: 'deny', message: '사용자가 거절했습니다.' };
  if (answer === 'allow' && kind !== 'question') return { behavior: 'allow' };
  if (answer !== 'answered' || kind !== 'question' || !isRecord(answers)) return undefined;
  return { behavior: 'allow', updatedInput: { ...fieldsOf(input), answers } };
}

const permission = (decision: Fields): string =>
  JSON.stringify({ hookSpecificOutput: { hookEventName: 'PermissionRequest', decision } });
