import { modal } from './layers';
import { LineField } from './line-field';

interface ConfirmOptions {
  readonly title?: string;
  readonly ok?: string;
  readonly cancel?: string;
  /** What is confirmed can't be taken back, or loses something. */
  readonly danger?: boolean;
  /** As in `ModalSpec`. */
  readonly unasked?: boolean;
  readonly owner?: string;
}

/** Asks a question. Whatever closes the dialog other than its ok button means no. */
export function confirm(text: string, options: ConfirmOptions = {}): Promise<boolean> {
  const { title = '확인', ok = '확인', cancel = '취소', danger = false, unasked, owner } = options;
  return new Promise((resolve) => {
    let isSure = false;
    const agree = () => {
      isSure = true;
    };
    modal({
      title,
      body: text,
      actions: [{ label: cancel }, { label: ok, primary: true, danger, run: agree }],
      onClose: () => resolve(isSure),
      unasked,
      owner,
    });
  });
}

interface PromptOptions {
  readonly value?: string;
  readonly placeholder?: string;
  readonly ok?: string;
  readonly owner?: string;
}

/** Asks for a line of text: exactly what was typed, or null when the user gave up. */
export function prompt(title: string, options: PromptOptions = {}): Promise<string | null> {
  const { value = '', placeholder, ok = '확인', owner } = options;
  return new Promise((resolve) => {
    let typed = value;
    let answer: string | null = null;
    const submit = () => {
      answer = typed;
    };
    modal({
      title,
      body: (close) => (
        <LineField
          label={title}
          value={value}
          placeholder={placeholder}
          focused
          onType={(text) => {
            typed = text;
          }}
          onSubmit={() => {
            submit();
            close();
          }}
        />
      ),
      actions: [{ label: '취소' }, { label: ok, primary: true, run: submit }],
      onClose: () => resolve(answer),
      owner,
    });
  });
}
