import type { ReactNode } from 'react';

import { useKeptFocus } from '~/ui/kept-focus';

interface SheetGroupProps {
  readonly title: string;
  /** A few small words behind the title. */
  readonly note?: string;
  readonly children: ReactNode;
}

/** Settings of a servant that belong together. A row that goes leaves the focus to the next one. */
export const SheetGroup = ({ title, note, children }: SheetGroupProps) => (
  <section ref={useKeptFocus<HTMLElement>('button:enabled')} className="vk-person-group">
    <h3>
      {title}
      {note && <small>{note}</small>}
    </h3>
    {children}
  </section>
);

interface SheetRowProps {
  readonly label: string;
  readonly hint?: string | undefined;
  /** A control with a name of its own for screen readers. A press on the words reaches it, too. */
  readonly children: ReactNode;
}

export const SheetRow = ({ label, hint, children }: SheetRowProps) => (
  <label className="vk-setting">
    <span>
      <b>{label}</b>
      {hint && <small>{hint}</small>}
    </span>
    {children}
  </label>
);

/** Why something didn't work, below what was tried. */
export const SheetError = ({ text }: { readonly text: string }) =>
  text !== '' && (
    <p className="vk-error" role="alert">
      {text}
    </p>
  );
