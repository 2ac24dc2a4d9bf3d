const megabyte = 1024 * 1024;
/** The largest file that a vault reads, writes and shares, on the device as on the site. */
export const mostFileBytes = 64 * megabyte;

const limit = `${mostFileBytes / megabyte} MB`;
export const tooLargeToSave = `파일은 ${limit}까지 저장할 수 있습니다.`;
export const tooLargeToRead = (path: string): string => `파일이 ${limit}보다 큽니다: ${path}`;
