const leastRuns = 8;
const mostRuns = 60;
const certainlyLinear = 6;

/**
 * For tests: how many times longer the step takes when its input is four times as long. 4 is linear, 16 quadratic. The
 * best of several runs counts; while that looks bad there are more, since the machine may only be busy.
 */
export function timeGrowth(size: number, step: (size: number) => unknown): number {
  const time = (length: number) => {
    const start = performance.now();
    step(length);
    return performance.now() - start;
  };
  let short = Infinity;
  let long = Infinity;
  for (let run = 1; run <= mostRuns; run++) {
    short = Math.min(short, time(size));
    long = Math.min(long, time(4 * size));
    if (run >= leastRuns && long / short < certainlyLinear) break;
  }
  return long / short;
}

/** For tests: the shortest time of a step in ms, tried again while it is over the limit: the machine may only be busy. */
export function quickestRun(limit: number, step: () => unknown): number {
  let quickest = Infinity;
  for (let run = 0; run < 10 && quickest >= limit; run++) {
    const start = performance.now();
    step();
    quickest = Math.min(quickest, performance.now() - start);
  }
  return quickest;
}
