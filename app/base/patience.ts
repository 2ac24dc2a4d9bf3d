import type { Store } from './store';

/**
 * Waits for work that nothing else depends on, but not for ever: after `patience` ms it goes on by
 * itself. Resolves to whether it ended in time, well or not.
 */
export async function endsInTime(work: Promise<unknown>, patience: number): Promise<boolean> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const tired = new Promise<boolean>((resolve) => {
    timer = setTimeout(() => resolve(false), patience);
  });
  const ended = () => true;
  const inTime = await Promise.race([work.then(ended, ended), tired]);
  clearTimeout(timer);
  return inTime;
}

/**
 * Waits until the test is passed; it is made anew at each change of the store. With `patience`, it goes on
 * after so many ms in any case.
 */
export async function storeHolds<Value>(
  store: Store<Value>,
  test: (value: Value) => boolean,
  patience?: number,
): Promise<void> {
  let stop = () => {};
  const holds = new Promise<void>((resolve) => {
    const look = () => test(store.get()) && resolve();
    stop = store.subscribe(look);
    look();
  });
  await (patience === undefined ? holds : endsInTime(holds, patience));
  stop();
}
