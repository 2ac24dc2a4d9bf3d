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
