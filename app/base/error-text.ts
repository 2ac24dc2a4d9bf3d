const bridgePrefix = /^Error invoking remote method '[^']*': (?:Error: )?/;

const messageOf = (error: unknown): string =>
  error instanceof Error ? error.message : String(error);

/** True for the failure of a write whose file was changed by somebody else since it was read. */
export const isFileChanged = (error: unknown): boolean =>
  messageOf(error).startsWith('FILE_CHANGED');

/** The same failure without what the desktop shell's bridge puts in front of its message. */
export function bridgeErrorText(error: unknown): unknown {
  if (!(error instanceof Error) || !bridgePrefix.test(error.message)) return error;
  return new Error(error.message.replace(bridgePrefix, ''), { cause: error });
}

/** What a failure says to the user. */
export function errorText(error: unknown): string {
  if (isFileChanged(error)) return '그사이 다른 곳에서 파일이 바뀌었어요. 다시 시도해 주세요.';
  return messageOf(error);
}
