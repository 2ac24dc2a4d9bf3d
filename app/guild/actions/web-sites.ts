/** The home pages of sites that people call by name. */
const sites: readonly (readonly [address: string, ...names: readonly string[]])[] = [
  ['www.youtube.com', '유튜브'],
  ['www.naver.com', '네이버'],
  ['www.google.com', '구글'],
  ['namu.wiki', '나무위키'],
  ['ko.wikipedia.org', '위키백과', '위키피디아'],
  ['github.com', '깃허브'],
  ['www.reddit.com', '레딧'],
  ['x.com', '트위터', '엑스'],
  ['www.daum.net', '다음'],
  ['www.dcinside.com', '디시', '디시인사이드'],
  ['www.instagram.com', '인스타', '인스타그램'],
  ['www.coupang.com', '쿠팡'],
  ['www.netflix.com', '넷플릭스'],
  ['chzzk.naver.com', '치지직'],
  ['www.twitch.tv', '트위치'],
];

const siteNicknames: ReadonlyMap<string, string> = new Map(
  sites.flatMap(([address, ...names]) => names.map((name) => [name, address] as const)),
);

const withoutBlanks = (text: string) => text.replace(/\s+/g, '');

/** The home page of a site by its Korean name. */
export const siteOf = (name: string): string | undefined => siteNicknames.get(withoutBlanks(name));

/** The address behind what was to be opened: that of a site's name, or the text itself. */
export const resolveSiteTarget = (target: string): string => siteOf(target) ?? target.trim();

/** The home page of the site that a message names, of several the one with the longest name. */
export function siteNamedIn(message: string): string | undefined {
  const text = withoutBlanks(message);
  const names = [...siteNicknames.keys()].filter((name) => text.includes(name));
  const [longest = ''] = names.toSorted((a, b) => b.length - a.length);
  return siteNicknames.get(longest);
}
