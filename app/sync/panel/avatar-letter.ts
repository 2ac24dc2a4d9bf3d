/** What stands for an account in its circle: the address's first letter. */
export const avatarLetter = (email: string | null): string =>
  email?.trim().charAt(0).toUpperCase() || '?';
