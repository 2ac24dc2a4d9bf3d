import { fileNameOf } from './vault-paths';

/** Every scroll's file ends like this. */
export const scrollEnding = /\.md$/i;
const importSuffix =
  /--(?:note_)?(?:[\da-f]{8}-[\da-f]{4}-[\da-f]{4}-[\da-f]{4}-[\da-f]{12}|\d{10,}(?:_[\da-z]+)?)$/i;
const hiddenPlace = /^items\/|(?:^|\/)\./;

/** The name of a scroll as the user reads it, without the number that an import left behind. */
export function scrollTitle(path: string): string {
  const name = fileNameOf(path).replace(scrollEnding, '');
  return name.replace(importSuffix, '').trim() || name;
}

/** Whether the file is a scroll that the user sees: Markdown outside hidden folders. */
export function isIndexable(path: string): boolean {
  return scrollEnding.test(path) && !hiddenPlace.test(path);
}

/** What is wrong with a name for a scroll or folder, as a sentence for the user, else null. */
export function checkScrollName(name: string): string | null {
  if (name.trim() === '') return '이름이 비었어요';
  if (/[\\/:*?"<>|]/.test(name)) return '\\ / : * ? " < > | 는 이름에 쓸 수 없어요';
  if (name.startsWith('.')) return '점으로 시작하는 이름은 숨겨져요';
  if (/[. ]$/.test(name)) return '끝에 점이나 빈칸을 둘 수 없어요';
  return null;
}
