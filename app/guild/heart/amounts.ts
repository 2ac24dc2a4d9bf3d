/**
 * How much is left of what halves every `halfLife` ms since a time. No timer runs for such things: they are
 * kept with the time of their last change. All of it is left of what never changed, whose time is 0.
 */
export const shareLeft = (since: number, now: number, halfLife: number): number =>
  since !== 0 && now > since ? 0.5 ** ((now - since) / halfLife) : 1;
