import type { Gatherer } from '../talk/turn-context';
import { activityStore, fetchActivity, knownActivityLines } from './activity';
import { currentSenses, relevantSenses } from './sense-lines';
import { senseOn } from './sense-switches';

const byPhone = '사용자는 지금 폰으로 말을 걸고 있다 — PC 앞에 없다(무엇을 하는지는 모른다).';

/** Words that point at something on the user's screen. */
const screenQuestion = new RegExp(
  [
    '이거|이것|요거|지금\\s*(?:뭐|무슨|이|보|하)|뭐\\s*하[고는게냐니지]|하는\\s*(?:중|거)',
    '[보듣]고\\s*있|이\\s*(?:코드|영상|노래|곡|글|화면|사이트|게임)|어때\\s*보여|봐\\s*봐|봐줘',
  ].join('|'),
);

/** Tells an answer what the servant perceives of what the message is about, or that it sees nothing. */
export const sensesContext: Gatherer = ({ servant, message, now, game, via }) => {
  if (game?.trim()) return () => ({});
  if (via) return ({ known = [] }) => ({ known: [...known, byPhone] });
  const look = senseOn('work') ? fetchActivity() : null;
  return async ({ known: before = [], senses: pages = [] }) => {
    const activity = await look;
    if (activity) activityStore.set(activity);
    const known = [...before, ...knownActivityLines(now)];
    const moment = { now, servantId: servant.id, by: 'answer' } as const;
    // What the user does is told already, and so is a page to which the servant went for this message.
    const readings = relevantSenses(currentSenses(moment), message).filter(
      ({ sense }) =>
        !(sense === 'work' && known.length > 0) && !(sense === 'web' && pages.length > 0),
    );
    const seesScreen =
      pages.length > 0 || readings.some(({ sense }) => sense === 'web' || sense === 'market');
    return {
      known,
      senses: [...readings.map(({ text }) => text), ...pages],
      blind: known.length === 0 && !seesScreen && screenQuestion.test(message),
    };
  };
};
