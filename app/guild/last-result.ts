/** The same function, which only computes anew for another value than the last one. */
export function lastResult<Value, Result>(
  make: (value: Value) => Result,
): (value: Value) => Result {
  let last: { readonly value: Value; readonly result: Result } | undefined;
  return (value) => {
    if (!last || !Object.is(last.value, value)) last = { value, result: make(value) };
    return last.result;
  };
}
