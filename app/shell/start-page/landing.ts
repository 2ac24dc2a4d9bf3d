/** The languages in which the site has a landing page. */
const landingLanguages = ['ko', 'en', 'ja', 'zh'];

/** Sends a plain visitor of the site root to the landing page in their language. */
export function leaveForLandingPage(): void {
  const inShell = ['veskDesktop', 'zem', 'veskMobile', 'VeskNative'].some((name) =>
    Reflect.get(window, name),
  );
  if (inShell) return;
  const landing = landingAddress(location, navigator.languages ?? [navigator.language]);
  if (landing) location.replace(landing);
}

/** The landing page for a visitor of this address; nothing when the application itself is meant. */
export function landingAddress(
  address: { readonly pathname: string; readonly search: string; readonly hash: string },
  languages: readonly string[],
): string | undefined {
  if (address.pathname !== '/') return undefined;
  const returnsFromSignIn =
    /[?&](code|desktop_auth|error|state)=/.test(address.search) ||
    /(access_token|error|code)=/.test(address.hash);
  if (returnsFromSignIn) return undefined;
  const preferred = languages.map((language) => language.slice(0, 2).toLowerCase());
  const language = preferred.find((code) => landingLanguages.includes(code)) ?? 'en';
  return `/${language}${address.search}`;
}
