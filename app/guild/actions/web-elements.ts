import { fieldsOf, textOf } from '~/base/fields';
import { googleHost, pageHost } from '~/workspace/seen-page';

import type { WebAction } from './web-steps';

/** What can be clicked or typed into on the page in the web tab. */
export interface WebElement {
  /** Names it to the web tab. */
  readonly i: number;
  readonly kind: 'link' | 'button' | 'input';
  readonly label: string;
  /** Whether it is in view without scrolling. */
  readonly visible: boolean;
  readonly href: string;
  readonly field?: 'search' | 'password' | 'payment';
  /** The link leads to a file. */
  readonly download: boolean;
  /** The button signs in, or sends a form. */
  readonly submit?: 'login' | 'form';
}

const kinds = ['link', 'button', 'input'] as const;
const fieldKinds = ['search', 'password', 'payment'] as const;
const submitKinds = ['login', 'form'] as const;

/** Reads what the web tab answers to "elements". */
export const readWebElements = (answer: unknown): readonly WebElement[] =>
  Array.isArray(answer) ? answer.flatMap(readElement) : [];

function readElement(value: unknown): readonly WebElement[] {
  const { i, label, visible, href, download, ...fields } = fieldsOf(value);
  const kind = kinds.find((known) => known === fields.kind);
  if (typeof i !== 'number' || !kind) return [];
  return [
    {
      i,
      kind,
      label: textOf(label).trim(),
      visible: visible === true,
      href: textOf(href),
      field: fieldKinds.find((known) => known === fields.field),
      download: Boolean(download),
      submit: submitKinds.find((known) => known === fields.submit),
    },
  ];
}

/** The names of what is in view, as a model is given them. */
export const elementLabels = (elements: readonly WebElement[]): readonly string[] => {
  const labels = elements.filter(({ visible, label }) => visible && label !== '');
  return [...new Set(labels.map(({ label }) => label))].slice(0, 30);
};

const normalizeLabel = (text: string) =>
  text.toLowerCase().replace(/[\s`·,.!?'"()[\]{}~\-_/:|<>«»…]/g, '');

const ordinals = ['첫', '두', '세', '네', '다섯', '여섯', '일곱', '여덟', '아홉', '열'];
const ordinalTarget = new RegExp(
  `^(?:(첫)|(${ordinals.join('|')})번째|(\\d+)번째?)(링크|기사|글|결과|영상|항목|버튼|거)?$`,
);

type Resolved =
  | { readonly element: WebElement }
  /** What may be meant. None when there is no such thing. */
  | { readonly candidates: readonly string[] };

const nothing: Resolved = { candidates: [] };
const orNothing = (element: WebElement | undefined): Resolved => (element ? { element } : nothing);

/** Finds what a step means to click or type into. With `loose`, the first of several will do. */
export function resolveElement(
  elements: readonly WebElement[],
  { action, target }: Pick<WebAction, 'action' | 'target'>,
  loose = false,
): Resolved {
  const isTyping = action === 'type';
  const pool = elements.filter(
    ({ kind, label }) => kind === 'input' || (!isTyping && label !== ''),
  );
  const wanted = normalizeLabel(target);
  if (isTyping && /^(?:|검색|검색창|검색칸|search|찾기)$/.test(wanted)) {
    const searches = pool.filter(({ field }) => field === 'search');
    return orNothing(firstInView(searches) ?? firstInView(pool));
  }
  const ordinal = isTyping ? null : ordinalTarget.exec(wanted);
  if (ordinal) return orNothing(nthElement(pool, ordinal));
  if (wanted === '') return nothing;
  return pickBest(pool, wanted, loose);
}

const firstInView = (elements: readonly WebElement[]) =>
  elements.find(({ visible }) => visible) ?? elements[0];

function nthElement(pool: readonly WebElement[], ordinal: RegExpExecArray) {
  const [, first, word, digits, noun] = ordinal;
  const place = digits ? Number(digits) : ordinals.indexOf(first ?? word ?? '') + 1;
  const wanted = noun === '버튼' ? 'button' : 'link';
  return pool.filter(({ kind, visible, label }) => kind === wanted && visible && label.length >= 4)[
    place - 1
  ];
}

function pickBest(pool: readonly WebElement[], wanted: string, loose: boolean): Resolved {
  const score = (label: string) => {
    if (label === wanted) return 3;
    if (label.includes(wanted)) return 2;
    return label.length >= 2 && wanted.includes(label) ? 1 : 0;
  };
  const scored = pool.map((element) => ({ element, score: score(normalizeLabel(element.label)) }));
  const highest = Math.max(0, ...scored.map((entry) => entry.score));
  if (highest === 0) return nothing;
  const best = scored.filter((entry) => entry.score === highest).map(({ element }) => element);
  const places = new Set(best.map(({ href, label }) => href || normalizeLabel(label)));
  if (places.size === 1 || highest === 3 || loose) return orNothing(firstInView(best));
  const inView = best.filter(({ visible }) => visible);
  if (inView.length === 1) return orNothing(inView[0]);
  return { candidates: [...new Set(best.map(({ label }) => label))].slice(0, 6) };
}

const riskyLabelPattern = new RegExp(
  [
    '결제|구매|구입|주문|구독|후원|송금|이체|입금|충전|보내기|전송|발송|삭제|지우기|탈퇴|해지',
    '게시|등록하기|올리기|업로드|제출|로그인|로그아웃|가입|동의|수락',
    'pay|buy|purchase|checkout|order|subscribe|donate|send|delete|remove|upload|submit|post',
    'publish|sign\\s?(?:in|up|out)|log\\s?(?:in|out)|register|accept|agree|confirm',
  ].join('|'),
  'i',
);

/** Why only the user may press it, or "". */
export function userOnlyReason({ download, submit, label }: WebElement): string {
  if (download) return '파일을 내려받는 링크라 사용자가 직접 눌러야 한다';
  if (submit === 'login') return '로그인 단추라 사용자가 직접 눌러야 한다';
  if (submit === 'form') return '폼을 보내는 단추라 사용자가 직접 눌러야 한다';
  return riskyLabelPattern.test(label)
    ? `"${label}" 는 돈 · 보내기 · 지우기 · 가입처럼 되돌리기 어려운 단추라 사용자가 직접 눌러야 한다`
    : '';
}

/** Why only the user may type there, or "". */
export function fieldRefusal({ field }: WebElement): string {
  if (field === 'password') return '비밀번호 칸이라 사용자가 직접 쳐야 한다';
  return field === 'payment' ? '카드 정보 칸이라 사용자가 직접 쳐야 한다' : '';
}

const skippedHost = /(?:^|\.)(?:youtube\.com|youtu\.be|gstatic\.com)$/;

/** The first link of a page of search results that leads to a page worth reading. */
export function firstResultLink(elements: readonly WebElement[]): string | null {
  for (const element of elements) {
    const { kind, visible, label, href } = element;
    const isResult = kind === 'link' && visible && label.length >= 8;
    const address = isResult && userOnlyReason(element) === '' ? resultAddress(href) : null;
    if (address !== null) return address;
  }
  return null;
}

/** Google leads to its results through pages of its own. */
function resultAddress(href: string): string | null {
  if (!/^https?:/i.test(href) || !URL.canParse(href)) return null;
  const { pathname, searchParams } = new URL(href);
  const host = pageHost(href);
  if (!googleHost.test(host)) return skippedHost.test(host) ? null : href;
  if (pathname === '/goto' && searchParams.has('url')) return href;
  const target = pathname === '/url' ? (searchParams.get('q') ?? searchParams.get('url')) : null;
  const isOutside = target && /^https?:/i.test(target) && !googleHost.test(pageHost(target));
  return isOutside ? target : null;
}
