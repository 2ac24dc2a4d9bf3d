/** Names of hosts end in letters; "3.14" and "example.1" don't. */
const hostPattern =
  /^(?:localhost|(?:\d{1,3}\.){3}\d{1,3}|\[[\da-f:]+\]|(?:[\p{L}\d_-]+\.)+(?:[a-z]{2,}|xn--[a-z\d-]+|한국))(?::\d{1,5})?(?=[/?#]|$)/iu;

const isThisComputer = /^(?:localhost|127\.|\[::1\])/i;

/**
 * The address that somebody means who typed this, or nothing when it is to be searched for. Only what the web
 * offers counts as an address: the browser would open the user's files, too.
 */
export function typedAddress(text: string): string | undefined {
  const typed = text.trim();
  if (/\s/.test(typed)) return undefined;
  if (/^https?:\/\//i.test(typed)) return URL.canParse(typed) ? typed : undefined;
  if (!hostPattern.test(typed)) return undefined;
  const address = `${isThisComputer.test(typed) ? 'http' : 'https'}://${typed}`;
  return URL.canParse(address) ? address : undefined;
}
