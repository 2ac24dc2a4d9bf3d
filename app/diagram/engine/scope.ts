/** A value that holds while one synchronous step runs. */
interface Scope<Value> {
  readonly value: Value;
  /** Runs the step with this value; the one before is back when the step ends, also by a failure. */
  run<Result>(value: Value, step: () => Result): Result;
}

export function createScope<Value>(initial: Value): Scope<Value> {
  let current = initial;
  return {
    get value() {
      return current;
    },
    run(value, step) {
      const previous = current;
      current = value;
      try {
        return step();
      } finally {
        current = previous;
      }
    },
  };
}
