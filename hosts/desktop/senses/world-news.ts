import type { HostRequests } from '../servant-bridge';

/** How many of the stories that most people read now are told. */
const topCount = 30;
const longestAnswer = 20_000;

/** Tells pages what people read now, as the API of Hacker News has it. A page that asked by itself would fill its console wherever there is no network. */
export function makeWorldNews(address = 'https://hacker-news.firebaseio.com'): HostRequests {
  const read = async (path: string): Promise<unknown> => {
    const signal = AbortSignal.timeout(longestAnswer);
    const answer = await fetch(address + path, { cache: 'no-store', signal });
    if (!answer.ok) throw new Error(`해커뉴스 ${answer.status}`);
    return answer.json();
  };
  return {
    async 'news.top'() {
      const top = await read('/v0/topstories.json');
      const ids = (Array.isArray(top) ? top : []).filter((id) => typeof id === 'number');
      // One that can't be had keeps none of the others back.
      return Promise.all(
        ids.slice(0, topCount).map((id) => read(`/v0/item/${id}.json`).catch(() => null)),
      );
    },
  };
}
