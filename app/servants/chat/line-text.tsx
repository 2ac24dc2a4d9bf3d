import { useState } from 'react';

import type { TalkLine } from '~/guild/talk/talk-lines';
import { useRevealedText } from '~/guild/voice/caption-cues';

/** How much of the end is still wet, in letters. */
const wetEnd = 18;

type SaidLine = Pick<TalkLine, 'id' | 'text' | 'status'>;

/** What was said, as far as its voice has come. The newest words come in another colour, and dry. */
export function LineText({ line: { id, text: whole, status } }: { readonly line: SaidLine }) {
  const text = useRevealedText(id, whole);
  const isGrowing = status === 'running' || text !== whole;
  // Only what came in before the user's eyes has an end that dries.
  const [hasComeIn] = useState(isGrowing);
  if (text === '') return <WaitingDots />;
  if (!hasComeIn && !isGrowing) return <p>{text}</p>;
  const start = text.indexOf(' ', Math.max(0, text.length - wetEnd));
  const dry = start < 0 ? text.length : start;
  return (
    <p>
      {text.slice(0, dry)}
      <span className={isGrowing ? 'vk-wet' : undefined}>{text.slice(dry)}</span>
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
