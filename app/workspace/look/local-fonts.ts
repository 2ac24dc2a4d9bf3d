import { byKorean } from '~/base/sorting';

import { quoted } from './fonts';

// Looked for one by one where the browser can't list the fonts of this device.
const fontCandidates = [
  'Pretendard',
  'Malgun Gothic',
  'Gulim',
  'Dotum',
  'Batang',
  'Gungsuh',
  'NanumGothic',
  'NanumMyeongjo',
  'NanumSquare',
  'NanumGothicCoding',
  'Noto Sans KR',
  'Noto Serif KR',
  'Spoqa Han Sans Neo',
  'IBM Plex Sans KR',
  'D2Coding',
  'Apple SD Gothic Neo',
  'AppleMyungjo',
  'Segoe UI',
  'Arial',
  'Helvetica Neue',
  'Inter',
  'Roboto',
  'Georgia',
  'Times New Roman',
  'Verdana',
  'Tahoma',
  'Consolas',
  'Cascadia Code',
  'Cascadia Mono',
  'JetBrains Mono',
  'Fira Code',
  'Source Code Pro',
  'Menlo',
  'Monaco',
  'SF Mono',
  'Courier New',
];

declare global {
  interface Window {
    queryLocalFonts?(): Promise<readonly { readonly family: string }[]>;
  }
}

let listing: Promise<readonly string[]> | undefined;

/** The font families of this device. The browser may ask the user whether it may tell them. */
export const listLocalFonts = (): Promise<readonly string[]> => (listing ??= findLocalFonts());

async function findLocalFonts(): Promise<readonly string[]> {
  const told = await Promise.resolve(window.queryLocalFonts?.()).catch(() => undefined);
  const families = told?.map((font) => font.family) ?? [];
  return [...new Set(families.length > 0 ? families : probeFonts())].sort(byKorean);
}

/** A family is there when text set in it is wider or narrower than in the font that would replace it. */
function probeFonts(): readonly string[] {
  const pen = document.createElement('canvas').getContext('2d');
  if (!pen) return [];
  const width = (font: string) => {
    pen.font = `72px ${font}`;
    return pen.measureText('mmmmmmmmmmlli WQ@ 가나다라마').width;
  };
  const generic = ['monospace', 'serif', 'sans-serif'].map((name) => [name, width(name)] as const);
  return fontCandidates.filter((family) =>
    generic.some(([name, plain]) => width(`${quoted(family)}, ${name}`) !== plain),
  );
}
