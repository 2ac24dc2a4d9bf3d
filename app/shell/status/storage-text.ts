const mebibyte = 1024 ** 2;
const gibibyte = 1024 ** 3;

const amount = (bytes: number): string =>
  bytes >= gibibyte
    ? `${(bytes / gibibyte).toFixed(1)}GB`
    : `${Math.max(0.1, bytes / mebibyte).toFixed(1)}MB`;

/** The room that the application uses, and may use, on this device; nothing where the browser doesn't tell. */
export function storageText({ usage, quota }: StorageEstimate): string | undefined {
  if (usage === undefined) return undefined;
  return quota === undefined ? amount(usage) : `${amount(usage)} / ${amount(quota)}`;
}
