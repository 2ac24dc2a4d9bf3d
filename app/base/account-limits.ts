/** In letters. The page says so before somebody types, and the site refuses what is beyond. */
export const passwordLength = { least: 8, most: 128 } as const;
export const longestVaultName = 200;
