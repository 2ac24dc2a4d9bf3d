import { minute } from '~/base/durations';
import { createStore } from '~/base/store';

import { askLocal, GaveWay } from '../brains/background-asks';
import { channelRoomPrefix } from '../games/activities';
import { roomGameText } from '../games/room-game';
import { topicStems } from '../mind/thoughts';
import type { ServantRecord } from '../people/servant-record';
import { drawOne } from '../words/draws';
import { addressedServants } from './called-servants';
import { channelById, channelMembers, finishedLines, isLive, type ChannelLine } from './channels';
import { lastGroupLineHeard } from './group-delivery';
import {
  groupThoughtPrompt,
  groupTimeLine,
  parseGroupThoughts,
  type GroupThought,
  type GroupTrigger,
} from './group-prompts';
import { pickGroupSpeaker, sharesStem, type Candidate, type FloorPick } from './group-thoughts';
import type { GroupTurn } from './group-turn';

/** By room, what came of its last round. Nothing reads it but whoever wonders why a servant spoke. */
const floorLog = createStore<
  ReadonlyMap<
    string,
    {
      readonly at: number;
      readonly trigger: GroupTrigger;
      readonly pick: FloorPick | null;
      readonly candidates: readonly Candidate[];
    }
  >
>(new Map());

const topicSeeds = [
  '오늘 저녁은 뭘 먹는 게 좋을지',
  '사용자가 요즘 너무 무리하는 건 아닌지',
  '사용자가 없을 때 뭘 하고 노는지',
  '비 오는 날과 맑은 날 중 어느 쪽이 좋은지',
  '사용자에게 어울리는 별명',
  '요즘 빠져 있는 것',
  '주말에 다 같이 하고 싶은 것',
  '어릴 적 좋아하던 간식',
];

/** The last topics that were given out, in whatever room. */
let recentTopics: readonly string[] = [];

/** Something to talk about when nobody does: what the user said last, or anything. */
function nextTopicSeed(lines: readonly ChannelLine[], now: number): string {
  const at = lines.findLastIndex(({ by }) => by === 'user');
  const said = lines[at];
  const isFresh = said && now - said.at < 30 * minute && lines.length - at <= 2;
  const unused = topicSeeds.filter((seed) => !recentTopics.includes(seed));
  const topic = isFresh
    ? `아까 사용자가 "${said.text.slice(0, 80)}" 라고 했다`
    : (drawOne(unused, Math.random()) ?? '');
  recentTopics = [...recentTopics, topic].slice(-4);
  return topic;
}

/** Lets the servants of a room think, each for itself, and tells who speaks now. Fails with `GaveWay`. */
export async function gatherChannelThoughts(turn: GroupTurn): Promise<FloorPick | null> {
  const { channelId, trigger, since } = turn;
  const channel = channelById(channelId);
  if (!channel) return null;
  const now = Date.now();
  const members = channelMembers(channel);
  const lines = finishedLines(channel);
  const last = lines.at(-1);
  const called = last ? addressedServants(last.text, members, last.by) : [];
  const silence = now - Math.max(lastGroupLineHeard(), last?.at ?? 0);
  const isStuck = trigger === 'pause' && silence > 30_000 && isLive(channelId);
  const topic = isStuck ? nextTopicSeed(lines, now) : '';

  const think = async (servant: ServantRecord): Promise<readonly GroupThought[]> => {
    const prompt = groupThoughtPrompt({
      servant,
      others: members.filter((member) => member !== servant),
      lines: lines.slice(-10),
      trigger,
      called: called.includes(servant.id),
      topic,
      situation:
        roomGameText(channelRoomPrefix + channelId, servant.id) ?? groupTimeLine(new Date(now)),
    });
    try {
      const reply = await turn.ask((signal) => askLocal(servant, prompt, signal));
      const stems = topicStems(topic);
      return parseGroupThoughts(reply ?? '').map((thought) =>
        sharesStem(stems, thought.text) ? { ...thought, act: 'new' } : thought,
      );
    } catch (error) {
      if (error instanceof GaveWay) throw error;
      return [];
    }
  };
  const isThinking = ({ id }: ServantRecord) =>
    trigger === 'pause' || members.length === 1 || id !== last?.by;
  const candidates = await Promise.all(
    members
      .filter(isThinking)
      .map(async (servant) => ({ id: servant.id, thoughts: await think(servant) })),
  );
  const pick = pickGroupSpeaker(candidates, members, { now, lines, since, trigger }, Math.random());
  floorLog.set((log) => new Map(log).set(channelId, { at: now, trigger, pick, candidates }));
  return pick;
}
