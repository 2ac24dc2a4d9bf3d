import { useState } from 'react';

import type { TalkLine } from '~/guild/talk/talk-lines';

/** How much of the end is still wet, in letters. */
const wetEnd = 18;

/** What was said. The newest words of an answer come in another colour, and dry. */
export function LineText({ line: { text, status } }: { readonly line: TalkLine }) {
  const isRunning = status === 'running';
  // Only what came in before the user's eyes has an end that dries.
  const [hasComeIn] = useState(isRunning);
  if (text === '') return <WaitingDots />;
  if (!hasComeIn) return <p>{text}</p>;
  const start = text.indexOf(' ', Math.max(0, text.length - wetEnd));
  const dry = start < 0 ? text.length : start;
  return (
    <p>
      {text.slice(0, dry)}
      <span className={isRunning ? 'vk-wet' : undefined}>{text.slice(dry)}</span>
    </p>
  );
}

const WaitingDots = () => (
  <p className="vk-dots" role="img" aria-label="답을 기다리는 중">
    <i />
    <i />
    <i />
  </p>
);
