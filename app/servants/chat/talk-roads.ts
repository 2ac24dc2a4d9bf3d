import { engineHost } from '~/base/servant-door';
import { brainLabelWithModel } from '~/guild/brains/brains';
import { ServantApi } from '~/guild/servant-api';
import { answering } from '~/guild/talk/answering';
import type { ServantRecord } from '~/guild/people/servant-record';

import { useBrains } from '../use-brains';

/** How the user's words get to a servant from this window. */
export interface TalkRoad {
  /** Whether the words were taken. Null where nobody can hear them. */
  readonly send: ((text: string) => boolean) | null;
  /** Null as long as there is nothing that could be stopped. */
  readonly stop: (() => void) | null;
  /** The servant is preparing or writing an answer. */
  readonly isAnswering: boolean;
  readonly placeholder: string;
  /** What an empty room says. */
  readonly hint: string;
}

export function useTalkRoad(servant: ServantRecord): TalkRoad {
  const { id, name } = servant;
  const answer = answering.use((servants) => servants.get(id));
  const isReady = useBrains(ServantApi.desktopTalk);
  const brain = useBrains(() => brainLabelWithModel(servant));
  const isAnswering = answer !== undefined;
  if (!isReady) {
    const { placeholder, hint } = missingBrain();
    return { send: null, stop: null, isAnswering, placeholder, hint };
  }
  return {
    send(text) {
      if (text.trim() === '' || ServantApi.isAnswering(id)) return false;
      void ServantApi.say(servant, text);
      return true;
    },
    stop: answer instanceof AbortController ? () => ServantApi.hush(id) : null,
    isAnswering,
    placeholder: `${name}에게 말 걸기`,
    hint: `말을 걸어 보세요 — 두뇌는 ${brain}.`,
  };
}

/** Why nobody in this window can answer. */
function missingBrain(): { readonly placeholder: string; readonly hint: string } {
  if (engineHost()) {
    return { placeholder: '두뇌를 불러오는 중이에요', hint: '두뇌를 불러오는 중이에요.' };
  }
  const placeholder = '서번트는 데스크톱 앱에서 답해요 — 컴퓨터에서 Vesk를 창으로 열어 주세요.';
  return { placeholder, hint: '' };
}
