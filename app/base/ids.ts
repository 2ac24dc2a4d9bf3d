const randomText = (length: number): string => {
  let text = '';
  for (const value of crypto.getRandomValues(new Uint8Array(length)))
    text += (value % 36).toString(36);
  return text;
};

/** Eight random letters and digits: unique among the things of one screen or one layout. */
export const shortId = (): string => randomText(8);

/** The kind, the time and five random characters, such as "memory_mb1x2k3f0a9zq": sorts by creation. */
export const timeId = (kind: string): string =>
  `${kind}_${Date.now().toString(36)}${randomText(5)}`;
