import { textOf } from '~/base/fields';

import { Refusal, type SiteParts } from '../site-call';

/** An address of this site: a link to another one would hand its token over to somebody else. */
export function ownAddress(site: SiteParts, value: unknown): URL {
  const text = textOf(value) || '/workspace';
  const address = URL.canParse(text, site.origin) ? new URL(text, site.origin) : undefined;
  if (address?.origin === site.origin) return address;
  throw new Refusal(400, 'INVALID_CALLBACK_URL', '이 사이트의 주소가 아닙니다.');
}
