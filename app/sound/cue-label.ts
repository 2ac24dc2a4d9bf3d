/** A cue's name as it is shown: "level-up" becomes "Level up". */
export const cueLabel = (name: string): string =>
  name.charAt(0).toUpperCase() + name.slice(1).replaceAll('-', ' ');
