/** Stops several things with one call, the last that was started first: it may build on the others. */
export const joinStops =
  (stops: readonly ((() => void) | undefined)[]): (() => void) =>
  () =>
    stops.toReversed().forEach((stop) => stop?.());
