import type { Gatherer } from '../talk/turn-context';
import { currentSenses, relevantSenses } from './sense-lines';

const byPhone = '사용자는 지금 폰으로 말을 걸고 있다 — PC 앞에 없다(무엇을 하는지는 모른다).';

/** Words that point at something on the user's screen. */
const screenQuestion = new RegExp(
  [
    '이거|이것|요거|지금\\s*(?:뭐|무슨|이|보|하)|뭐\\s*하[고는게냐니지]|하는\\s*(?:중|거)',
    '[보듣]고\\s*있|이\\s*(?:코드|영상|노래|곡|글|화면|사이트|게임)|어때\\s*보여|봐\\s*봐|봐줘',
  ].join('|'),
);

/** Tells an answer what the servant perceives of what the message is about, or that it sees nothing. */
export const sensesContext: Gatherer =
  ({ servant, message, now, game, via }) =>
  ({ known = [], senses: pages = [] }) => {
    if (game?.trim()) return {};
    if (via) return { known: [...known, byPhone] };
    const moment = { now, servantId: servant.id, by: 'answer' } as const;
    // A page to which the servant went for this message is told already.
    const readings = relevantSenses(currentSenses(moment), message).filter(
      ({ sense }) => sense !== 'web' || pages.length === 0,
    );
    const seesScreen =
      pages.length > 0 || readings.some(({ sense }) => sense === 'web' || sense === 'market');
    return {
      senses: [...readings.map(({ text }) => text), ...pages],
      blind: known.length === 0 && !seesScreen && screenQuestion.test(message),
    };
  };
