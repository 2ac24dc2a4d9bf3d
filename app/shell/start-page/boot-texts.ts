type BootLanguage = 'ko' | 'en' | 'ja' | 'zh';

/** The start page's sentences by their Korean text: English, Japanese, Chinese. */
const translations = new Map<string, readonly [en: string, ja: string, zh: string]>([
  ['다시 불러오기', ['Reload', '再読み込み', '重新加载']],
  [
    '개발 서버에 다시 연결하는 중입니다.',
    [
      'Reconnecting to the development server.',
      '開発サーバーに再接続中です。',
      '正在重新连接开发服务器。',
    ],
  ],
  [
    '연결이 돌아오면 화면을 한 번 다시 불러옵니다.',
    [
      'The page will reload when the connection returns.',
      '接続が戻ると画面を再読み込みします。',
      '连接恢复后将重新加载页面。',
    ],
  ],
  [
    '개발 서버에 연결하지 못했습니다.',
    [
      'Unable to connect to the development server.',
      '開発サーバーに接続できませんでした。',
      '无法连接开发服务器。',
    ],
  ],
  [
    '개발 서버가 실행 중인지 확인한 뒤 다시 불러와 주세요.',
    [
      'Make sure the development server is running, then reload.',
      '開発サーバーの起動を確認して再読み込みしてください。',
      '请确认开发服务器正在运行，然后重新加载。',
    ],
  ],
  [
    'Vesk를 불러오지 못했습니다.',
    ['Unable to load Vesk.', 'Veskを読み込めませんでした。', '无法加载Vesk。'],
  ],
  [
    '화면 파일을 받지 못했습니다: ',
    [
      'Unable to load a page resource: ',
      '画面のファイルを読み込めませんでした：',
      '无法加载页面资源：',
    ],
  ],
  [
    '앱 초기화 중 오류가 발생했습니다.',
    [
      'An error occurred while starting the app.',
      'アプリの起動中にエラーが発生しました。',
      '启动应用时发生错误。',
    ],
  ],
  ['Vesk를 불러오는 중입니다.', ['Loading Vesk.', 'Veskを読み込み中です。', '正在加载Vesk。']],
  [
    '시작이 지연되고 있습니다. 잠시 기다리거나 다시 불러와 주세요.',
    [
      'Startup is taking longer than usual. Wait a moment or reload.',
      '起動に時間がかかっています。しばらく待つか再読み込みしてください。',
      '启动时间较长，请稍候或重新加载。',
    ],
  ],
]);

/** The first of these wishes that the start page speaks, such as "zh_TW" for Chinese; else English. */
export function chooseBootLanguage(wishes: readonly (string | null)[]): BootLanguage {
  for (const wish of wishes) {
    const code = wish?.split(/[-_]/)[0]?.toLowerCase();
    if (code === 'ko' || code === 'en' || code === 'ja' || code === 'zh') return code;
  }
  return 'en';
}

/** The language of the address, of the sign-in page or of the browser, in this order. */
export function bootLanguage(): BootLanguage {
  const asked = new URLSearchParams(location.search).get('lang');
  return chooseBootLanguage([
    asked,
    rememberedLanguage(),
    ...(navigator.languages ?? [navigator.language]),
  ]);
}

/** A text that has no translation is returned as it is. */
export function bootText(korean: string, language: BootLanguage = bootLanguage()): string {
  if (language === 'ko') return korean;
  const [en, ja, zh] = translations.get(korean) ?? [korean, korean, korean];
  return { en, ja, zh }[language];
}

function rememberedLanguage(): string | null {
  try {
    return localStorage.getItem('vesk-language');
  } catch {
    return null;
  }
}
