/**
 * What a file is called that keeps a content for good, by its hash. The names are spread over folders:
 * many thousands in one are slow.
 */
export const contentName = (hash: string): string => `${hash.slice(0, 2)}/${hash}`;
