import type { MouseEvent } from 'react';

import type { WorkAnswer, WorkAsk } from '~/base/work-door';

import { describeAsk } from './asked-tools';

export interface DecisionProps {
  readonly ask: WorkAsk;
  readonly busy: boolean;
  readonly onAnswer: (answer: WorkAnswer) => void;
}

/** Shows what the agent wants to do with a tool, for the user to allow or not. */
export function PermissionCard({ ask, busy, onAnswer }: DecisionProps) {
  const { title, blocks } = describeAsk(ask.tool, ask.input);
  const decide =
    (answer: 'local' | 'deny' | 'allow') =>
    ({ detail: presses }: MouseEvent) => {
      // The second press of a double click was meant for a card that lay above this one.
      if (presses <= 1) onAnswer({ answer });
    };
  return (
    <>
      <p className="vk-work-asked">
        <b>{ask.tool}</b> {title}
      </p>
      {blocks.map(({ label, text, tone }, at) => (
        <div key={at} className="vk-work-block">
          {label && <small>{label}</small>}
          {/* Whoever scrolls with the keys must get there. */}
          <pre data-tone={tone} tabIndex={0} aria-label={label ?? title}>
            {text || ' '}
          </pre>
        </div>
      ))}
      {/* A key that is still held down from opening the card decides nothing. */}
      <footer onKeyDown={(event) => event.repeat && event.key !== 'Tab' && event.preventDefault()}>
        <button type="button" className="vk-button" disabled={busy} onClick={decide('local')}>
          Claude 창에서
        </button>
        <button type="button" className="vk-button" disabled={busy} onClick={decide('deny')}>
          거절
        </button>
        <button
          type="button"
          className="vk-button is-primary"
          data-first-focus
          disabled={busy}
          onClick={decide('allow')}
        >
          허락
        </button>
      </footer>
    </>
  );
}
