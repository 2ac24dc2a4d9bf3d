import { useEffect } from 'react';

import { engineHost } from '~/base/servant-door';
import { brainLabelWithModel, desktopTalk } from '~/guild/brains/brains';
import { servantGameSituation } from '~/guild/games/room-game';
import { askRemote, desktopAwayText, followRemote, remote } from '~/guild/relay/phone-asks';
import { say } from '~/guild/talk/chat-turn';
import { answering, hush, isAnswering, useAnswering } from '~/guild/talk/answering';
import type { ServantRecord } from '~/guild/people/servant-record';

import { useBrains } from '../use-brains';

/** How the user's words get to a servant from this window. */
export interface TalkRoad {
  /** Whether the words were taken. Null where nobody can hear them. */
  readonly send: ((text: string) => boolean) | null;
  /** Null as long as there is nothing that could be stopped. */
  readonly stop: (() => void) | null;
  readonly stopTitle: string;
  /** The servant is preparing or writing an answer. */
  readonly isAnswering: boolean;
  /** Somebody is there to hear, as far as is known. */
  readonly isAwake: boolean;
  readonly placeholder: string;
  /** What an empty room says. */
  readonly hint: string;
}

export function useTalkRoad(servant: ServantRecord): TalkRoad {
  const { id, name } = servant;
  const answer = answering.use((servants) => servants.get(id));
  const isBusy = useAnswering(id);
  const isHere = useBrains(desktopTalk);
  const brain = useBrains(() => brainLabelWithModel(servant));
  // A window that will have brains of its own waits for them.
  const isAfar = !isHere && !engineHost();
  const { online, error } = remote.use();
  useEffect(() => (isAfar ? followRemote(id) : undefined), [id, isAfar]);

  const sendBy = (ask: (text: string) => Promise<void>) => (text: string) => {
    if (text.trim() === '' || isAnswering(id)) return false;
    void ask(text);
    return true;
  };
  const road = {
    stop: answer instanceof AbortController ? () => hush(id) : null,
    stopTitle: '멈추기',
    isAnswering: isBusy,
  };
  if (isHere) {
    return {
      ...road,
      send: sendBy((text) => say(servant, text, { game: servantGameSituation(id) })),
      isAwake: true,
      placeholder: `${name}에게 말 걸기`,
      hint: `말을 걸어 보세요 — 두뇌는 ${brain}.`,
    };
  }
  if (isAfar) {
    return {
      ...road,
      send: sendBy((text) => askRemote(id, text)),
      stopTitle: '기다리지 않기',
      isAwake: online === true,
      placeholder: `${name}에게 말 걸기 — PC 가 답해요`,
      hint:
        error || (online === false ? desktopAwayText : `말을 걸면 PC 에 있는 ${name}에게 닿아요.`),
    };
  }
  const hint = '두뇌를 불러오는 중이에요';
  return { ...road, send: null, isAwake: false, placeholder: hint, hint: `${hint}.` };
}
