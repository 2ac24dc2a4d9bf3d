type DravikErrorCode =
  /** The text can't be read. */
  | 'syntax'
  /** The text reads, but means something impossible. */
  | 'semantic'
  | 'limit'
  | 'unsupported-diagram';

interface ErrorDetails {
  readonly type?: string | null;
  readonly mermaidType?: string | null;
  readonly line?: number;
  readonly column?: number;
  readonly snippet?: string;
}

/** A failure that the user is told: its message is shown as it stands. */
export class DravikError extends Error {
  override readonly name = 'DravikError';
  readonly code: DravikErrorCode;
  /** The diagram type; the engine fills it in when the type's own code left it out. */
  type: string | null;
  mermaidType: string | null;
  /** Line and column in the user's source, counted from 1; 0 when the failure has no place. */
  readonly line: number;
  readonly column: number;
  /** The source line with a pointer under the place. */
  snippet: string;

  constructor(message: string, code: DravikErrorCode = 'syntax', details: ErrorDetails = {}) {
    super(message);
    this.code = code;
    this.type = details.type ?? null;
    this.mermaidType = details.mermaidType ?? null;
    this.line = details.line ?? 0;
    this.column = details.column ?? 0;
    this.snippet = details.snippet ?? '';
  }
}
