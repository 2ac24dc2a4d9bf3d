import { fieldsOf, numberOr, textOf } from '~/base/fields';
import { servantHost } from '~/base/servant-door';
import { createStore } from '~/base/store';

import { GaveWay } from '../brains/background-asks';
import { addressesAudience, limitSentences } from '../mind/line-checks';
import { fetchActivity } from '../senses/activity';
import { senseOn } from '../senses/sense-switches';
import { answering } from '../talk/answering';
import { banter } from '../talk/banter';
import { linesOf, pickedServant } from '../talk/talk-lines';

/** The newest turn of a session in which Claude works for the user. */
interface AgentTurn {
  /** The session's. */
  readonly id: string;
  readonly turn: string;
  readonly state: 'done' | 'asking' | 'other';
  readonly at: number;
  /** When the user last asked for something in the session. */
  readonly askedAt: number | null;
  readonly title: string;
  readonly asked: string;
  readonly project: string;
  readonly recap: string;
  /** The agent's last words, and its open question. */
  readonly said: string;
  readonly ask: string;
}

function readTurn(value: unknown): AgentTurn {
  const fields = fieldsOf(value);
  const state = fields.state === 'done' || fields.state === 'asking' ? fields.state : 'other';
  return {
    id: textOf(fields.id),
    turn: textOf(fields.turn),
    state,
    at: numberOr(fields.at, 0),
    askedAt: numberOr(fields.askedAt, null),
    title: textOf(fields.title),
    asked: textOf(fields.asked),
    project: textOf(fields.project),
    recap: textOf(fields.recap),
    said: textOf(fields.said),
    ask: textOf(fields.ask),
  };
}

interface ReportState {
  /** By session, the last turn that the user knows of. */
  readonly turns: Readonly<Record<string, string>>;
  readonly lastReport: number;
  /** What was there at first was taken in: it is no news. */
  readonly primed: boolean;
}

const reports = createStore<ReportState>(restoreReports(null), {
  key: 'vesk-servant-agent-report-v1',
  restore: restoreReports,
});

function restoreReports(saved: unknown): ReportState {
  const { turns, lastReport, primed } = fieldsOf(saved);
  const known = Object.entries(fieldsOf(turns)).filter(([, turn]) => typeof turn === 'string');
  return {
    turns: Object.fromEntries(known.map(([id, turn]) => [id, textOf(turn)])),
    lastReport: numberOr(lastReport, 0),
    primed: primed === true,
  };
}

type Turns = readonly AgentTurn[];

const isReportable = ({ state }: AgentTurn): boolean => state !== 'other';

const isKnown = ({ id, turn }: AgentTurn): boolean => reports.get().turns[id] === turn;

function noteKnown(turns: Turns): void {
  if (turns.every(isKnown)) return;
  const known = Object.fromEntries(turns.map(({ id, turn }) => [id, turn]));
  reports.set((state) => ({ ...state, turns: { ...state.turns, ...known } }));
}

/** Of the sessions in the agent's own window, the one that the user is most likely looking at. */
function seenTurns(turns: Turns): Turns {
  const times = turns.map(({ askedAt }) => askedAt);
  if (times.includes(null)) return turns;
  const last = Math.max(...times.map(Number));
  return turns.filter(({ askedAt }) => askedAt === last).slice(0, 1);
}

const reportPause = 30_000;
const retryPause = 10_000;
const mostAtOnce = 3;
const mostFailures = 3;

/** Tells the user what Claude has finished or asks, until told to stop. */
export function startAgentReports(): () => void {
  const host = servantHost();
  if (!host) return () => undefined;
  let isChecking = false;
  let failures = 0;

  const check = async () => {
    const answer = await host.request('agents.finished');
    if (!Array.isArray(answer)) return;
    const turns = answer.map(readTurn);
    if (!reports.get().primed) {
      noteKnown(turns.filter(isReportable));
      reports.set((state) => ({ ...state, primed: true }));
      return;
    }
    const sessions = new Set(turns.map(({ id }) => id));
    const stale = Object.keys(reports.get().turns).filter((id) => !sessions.has(id));
    if (stale.length > 0) {
      const kept = Object.entries(reports.get().turns).filter(([id]) => sessions.has(id));
      reports.set((state) => ({ ...state, turns: Object.fromEntries(kept) }));
    }
    // Mostly there is no news: then nobody has to look what the user has in front of them.
    if (turns.every(isKnown)) return;
    const activity = await fetchActivity();
    if (activity?.current?.app.toLowerCase() === 'claude.exe') noteKnown(seenTurns(turns));

    const now = Date.now();
    const due = turns
      .filter((turn) => isReportable(turn) && !isKnown(turn) && turn.at <= now)
      .toSorted((a, b) => a.at - b.at)
      .slice(0, mostAtOnce);
    // While somebody is answered, nobody can report: that is no failure.
    if (due.length === 0 || answering.get().size > 0) return;
    if (now - reports.get().lastReport < reportPause) return;
    const isTold = await report(due, activity?.idle === true);
    if (isTold === null) return;
    failures = isTold ? 0 : failures + 1;
    if (isTold || failures >= mostFailures) {
      failures = 0;
      noteKnown(due);
      reports.set((state) => ({ ...state, lastReport: Date.now() }));
    } else {
      const tried = Date.now() - reportPause + retryPause;
      reports.set((state) => ({ ...state, lastReport: tried }));
    }
  };
  const timer = setInterval(() => {
    if (isChecking || !senseOn('claude')) return;
    isChecking = true;
    check()
      .catch(() => undefined)
      .finally(() => (isChecking = false));
  }, 5_000);
  return () => clearInterval(timer);
}

/** Whether the report was told; null when the user spoke instead. To who is away it is only written. */
async function report(turns: Turns, isAway: boolean): Promise<boolean | null> {
  const servant = pickedServant();
  if (!servant) return null;
  const began = Date.now();
  try {
    const spoken = await banter(servant, agentReportPrompt(turns), {
      reach: true,
      speak: !isAway,
      history: false,
      tie: false,
      pass: false,
      asides: false,
      from: {
        source: 'claude-report',
        thought: turns.map(({ title }) => title).join(' · '),
      },
      shape: (text) => limitSentences(text, turns.length > 1 ? 4 : 3),
      reject: addressesAudience,
    });
    if (spoken) return true;
    const hasSpoken = linesOf(servant.id).some(({ role, at }) => role === 'user' && at >= began);
    return hasSpoken ? null : false;
  } catch (error) {
    return error instanceof GaveWay ? null : false;
  }
}

const cutText = (text: string, length: number): string =>
  text.length > length ? `${text.slice(0, length - 1)}…` : text;

function agentReportLine({
  state,
  title,
  asked,
  project,
  recap,
  said,
  ask,
}: AgentTurn): readonly string[] {
  const name = title || cutText(asked, 60);
  const place = project === '' ? '' : `(${project} 폴더)`;
  const end = state === 'asking' ? '사용자에게 묻고 답을 기다리는 중' : '끝냄';
  const work =
    recap === ''
      ? said && `  Claude 의 마지막 말: ${cutText(said, 320)}`
      : `  Claude 의 정리: ${cutText(recap, 320)}`;
  return [
    `- 「${name}」${place} — ${end}`,
    asked !== '' && asked !== title ? `  사용자가 시킨 말: ${cutText(asked, 160)}` : '',
    work,
    ask && `  Claude 가 묻는 것: ${cutText(ask, 140)}`,
  ].filter((line) => line !== '');
}

/** Has a servant report on what Claude did. */
export function agentReportPrompt(turns: Turns): string {
  const isMany = turns.length > 1;
  const count = isMany ? ` ${turns.length}건` : '';
  const end = turns.some(({ state }) => state === 'asking')
    ? '끝났거나 사용자의 답을 기다린다'
    : '끝났다';
  return [
    `사용자가 Claude(코딩 일을 맡는 다른 AI)에게 맡긴 일${count}이 방금 ${end}. 그 기록에서 읽은 것:`,
    ...turns.flatMap(agentReportLine),
    `사용자에게 메신저로 무엇이 끝났고 어떻게 됐는지 쉬운 말로, 네 말투로 알린다. ${isMany ? '일마다 말하되 네 문장 안으로' : '두세 문장으로'} 쓴다.`,
    'Claude 가 묻는 것이 있으면 꼭 전한다. 파일 이름 · 명령 · 코드는 읊지 않는다. 기록에 없는 결과를 지어내지 않는다. 네가 한 일처럼 말하지 않는다 — 일은 Claude 가 했다.',
  ].join('\n');
}
