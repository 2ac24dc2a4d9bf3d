import { useId, useRef, useState, type KeyboardEvent } from 'react';

import { errorText } from '~/base/error-text';

import { isComposing } from './composition';
import { isLeft } from './left-field';

interface LineFieldProps {
  readonly label: string;
  /** What it starts with. */
  readonly value?: string;
  readonly placeholder?: string;
  /** Takes the focus when it appears, with its text selected. */
  readonly focused?: boolean;
  /** Leaving the field submits it, too. */
  readonly submitOnLeave?: boolean;
  readonly onType?: (text: string) => void;
  /** Gets the text exactly as typed. The message of a failure is shown under the field. */
  readonly onSubmit: (text: string) => unknown;
  /** Escape. Nothing is submitted then. */
  readonly onCancel?: () => void;
}

/** One line of text that Enter submits. Keys that end a syllable submit nothing. */
export function LineField(props: LineFieldProps) {
  const { label, value = '', placeholder, focused = false, submitOnLeave = false } = props;
  const [error, setError] = useState('');
  const errorId = useId();
  const field = useRef<HTMLInputElement>(null);
  const busy = useRef(false);
  // The focus also comes back from other windows, in the middle of a word.
  const isNew = useRef(true);
  // Submitted or cancelled: the field is about to go, and leaving it means nothing any more.
  const settled = useRef(false);

  const submit = async (text: string) => {
    if (busy.current) return;
    busy.current = true;
    try {
      await props.onSubmit(text);
      settled.current = true;
    } catch (failure) {
      setError(errorText(failure));
      field.current?.focus();
    } finally {
      busy.current = false;
    }
  };
  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    if (isComposing(event.nativeEvent)) return;
    if (event.key === 'Enter') {
      event.preventDefault();
      void submit(event.currentTarget.value);
    } else if (event.key === 'Escape' && props.onCancel) {
      event.stopPropagation();
      settled.current = true;
      props.onCancel();
    }
  };
  return (
    <>
      <input
        ref={field}
        className="vk-input"
        aria-label={label}
        aria-invalid={error !== ''}
        aria-describedby={error ? errorId : undefined}
        title={error || undefined}
        defaultValue={value}
        placeholder={placeholder}
        autoFocus={focused}
        autoComplete="off"
        spellCheck={false}
        enterKeyHint="done"
        onFocus={(event) => {
          if (focused && isNew.current) event.currentTarget.select();
          isNew.current = false;
        }}
        onChange={(event) => {
          settled.current = false;
          setError('');
          props.onType?.(event.currentTarget.value);
        }}
        onKeyDown={onKeyDown}
        onBlur={(event) => {
          if (!submitOnLeave || !isLeft(event) || settled.current) return;
          void submit(event.currentTarget.value);
        }}
      />
      {error && (
        <span className="vk-error" id={errorId} role="alert">
          {error}
        </span>
      )}
    </>
  );
}
