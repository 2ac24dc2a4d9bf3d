/** The languages in which the sign-in return page speaks. Its texts are written in Korean. */
const supportedLanguages = ['ko', 'en', 'ja', 'zh'] as const;
type Language = (typeof supportedLanguages)[number];

/** A text in English, Japanese and Chinese. */
type Translations = readonly [english: string, japanese: string, chinese: string];
type Rows = Readonly<Record<string, Translations>>;

const baseTranslations: Rows = {
  '로그인 요청을 확인할 수 없습니다. Vesk 앱에서 다시 로그인해 주세요.': [
    'Unable to verify the sign-in request. Sign in again from the Vesk app.',
    'ログインリクエストを確認できません。Veskアプリから再ログインしてください。',
    '无法验证登录请求。请从Vesk应用重新登录。',
  ],
  '로그인 대기 시간이 끝났습니다. Vesk 앱에서 다시 로그인해 주세요.': [
    'Sign-in timed out. Sign in again from the Vesk app.',
    'ログインの待機時間が切れました。Veskアプリから再ログインしてください。',
    '登录等待已超时。请从Vesk应用重新登录。',
  ],
  '로그인 결과를 확인할 수 없습니다. Vesk 앱에서 다시 로그인해 주세요.': [
    'Unable to verify sign-in. Sign in again from the Vesk app.',
    'ログイン結果を確認できません。Veskアプリから再ログインしてください。',
    '无法确认登录结果。请从Vesk应用重新登录。',
  ],
};

/** A supported language for a tag such as "zh-Hant-TW" or "EN_us". */
function normaliseLanguage(tag: string | null | undefined): Language | null {
  const [code = ''] = (tag ?? '').toLowerCase().split(/[-_]/, 1);
  return supportedLanguages.find((language) => language === code) ?? null;
}

/** What the user chose on this device, if anything. */
function storedLanguage(): Language | 'auto' {
  try {
    return normaliseLanguage(localStorage.getItem('vesk-language')) ?? 'auto';
  } catch {
    return 'auto';
  }
}

function currentLanguage(): Language {
  const stored = storedLanguage();
  if (stored !== 'auto') return stored;
  if (typeof window === 'undefined' || typeof navigator === 'undefined') return 'ko';
  const wished = navigator.languages.length > 0 ? navigator.languages : [navigator.language];
  return wished.map(normaliseLanguage).find((language) => language !== null) ?? 'en';
}

/**
 * Both tables as one, in which the rows of the second win. Its keys made of plain letters are found in lower
 * case, too.
 */
export function makeTranslationTable(base: Rows, extra: Rows): ReadonlyMap<string, Translations> {
  const winning = new Map(Object.entries(extra));
  for (const [key, texts] of Object.entries(extra)) {
    const alias = key.toLowerCase();
    if (/^[a-z][a-z ]*$/.test(alias) && !winning.has(alias)) winning.set(alias, texts);
  }
  return new Map([...Object.entries(base), ...winning]);
}

/** Looks a Korean text up and puts the arguments where it says "{0}", "{1}" … What the table lacks stays Korean. */
export const makeTranslate =
  (table: ReadonlyMap<string, Translations>) =>
  (text: string, ...args: readonly (string | number | null | undefined)[]): string => {
    const key = text.trim();
    const language = currentLanguage();
    const [english, japanese, chinese] = table.get(key) ?? [key, key, key];
    const translated = { ko: key, en: english, ja: japanese, zh: chinese }[language];
    const start = text.length - text.trimStart().length;
    const whole = text.slice(0, start) + translated + text.slice(start + key.length);
    return whole.replace(/\{(\d+)\}/g, (place, number: string) =>
      Number(number) < args.length ? String(args[Number(number)] ?? '') : place,
    );
  };

export const translate = makeTranslate(makeTranslationTable(baseTranslations, {}));
