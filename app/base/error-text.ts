const bridgePrefix = /^Error invoking remote method '[^']*': (?:Error: )?/;

/** What a failure says itself, also where no error was thrown but something else. */
export const messageOf = (error: unknown): string =>
  error instanceof Error ? error.message : String(error);

/** True for the failure of a write whose file was changed by somebody else since it was read. */
export const isFileChanged = (error: unknown): boolean =>
  messageOf(error).startsWith('FILE_CHANGED');

/** True when a file of the application itself didn't come, which each browser tells in words of its own. */
export const isFileMissing = (error: unknown): boolean =>
  /failed to fetch|failed to load|error loading|importing a module|preload css|networkerror/i.test(
    messageOf(error),
  );

/** The same failure without what the desktop shell's bridge puts in front of its message. */
export function bridgeErrorText(error: unknown): unknown {
  if (!(error instanceof Error) || !bridgePrefix.test(error.message)) return error;
  return new Error(error.message.replace(bridgePrefix, ''), { cause: error });
}

/** True when a browser doesn't allow a file's name, such as "~a.md" or "con.md" in a folder on the disk. */
export const isRefusedName = (error: unknown): boolean =>
  error instanceof TypeError && error.message.includes('Name is not allowed');

/** What browsers tell in English, by the name of the failure. */
const browserFailures: ReadonlyMap<string, string> = new Map([
  ['NotAllowedError', '브라우저가 허용하지 않았습니다. 권한을 허용한 뒤 다시 시도해 주세요.'],
  ['NotFoundError', '찾을 수 없습니다. 옮겼거나 지웠을 수 있습니다.'],
  ['NotReadableError', '읽을 수 없습니다. 다른 프로그램이 쓰고 있을 수 있습니다.'],
  [
    'NoModificationAllowedError',
    '다른 프로그램이 쓰고 있어 고칠 수 없습니다. 그 프로그램을 닫고 다시 시도해 주세요.',
  ],
  ['TypeMismatchError', '파일과 폴더의 이름이 겹칩니다. 한쪽 이름을 바꿔 주세요.'],
  ['QuotaExceededError', '저장 공간이 모자랍니다. 공간을 비운 뒤 다시 시도해 주세요.'],
]);

/** What a failure says to the user. */
export function errorText(error: unknown): string {
  if (isFileChanged(error)) return '그사이 다른 곳에서 파일이 바뀌었어요. 다시 시도해 주세요.';
  if (isRefusedName(error)) return '브라우저가 받지 않는 이름이에요. 다른 이름을 써 주세요.';
  const known = error instanceof DOMException ? browserFailures.get(error.name) : undefined;
  return known ?? messageOf(error);
}
