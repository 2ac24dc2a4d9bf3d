import { DravikError } from './dravik-error';
import { restoreEntityEscapes } from './entities';
import type { Detection } from './type-module';

/** Turns a call stack that ran out into a failure that the user understands. */
export function guardNesting<Result>(step: () => Result, detection?: Detection): Result {
  try {
    return step();
  } catch (error) {
    if (!isStackExhaustion(error)) throw error;
    throw new DravikError('Diagram is nested too deeply.', 'limit', detection);
  }
}

const isStackExhaustion = (error: unknown) =>
  (error instanceof RangeError && error.message.startsWith('Maximum call stack')) ||
  (error instanceof Error && error.name === 'InternalError');

/** Runs a step of a diagram type; its failures name the type and show escapes as the user wrote them. */
export function withErrorContext<Result>(detection: Detection, step: () => Result): Result {
  try {
    return guardNesting(step, detection);
  } catch (error) {
    if (error instanceof DravikError) complete(error, detection);
    throw error;
  }
}

function complete(error: DravikError, { type, mermaidType }: Detection): void {
  error.type ??= type;
  error.mermaidType ??= mermaidType;
  error.snippet = restoreEntityEscapes(error.snippet);
  const written = error.message;
  error.message = restoreEntityEscapes(written);
  if (error.message !== written && error.stack) {
    error.stack = error.stack.replace(written, () => error.message);
  }
}
