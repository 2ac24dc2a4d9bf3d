import { useLayoutEffect, useRef } from 'react';

import { appLog } from '~/base/app-log';
import { modeErrorText } from '~/base/mode-errors';

import { notice } from './notices';

/** Draws into an empty element, and may return what cleans up. */
export type SlotRender = (element: HTMLElement) => unknown;

interface ModeSlotProps {
  readonly render: SlotRender;
  /** The plug-in, named when its drawing fails. */
  readonly owner: string;
  readonly className?: string;
  readonly tag?: 'div' | 'span';
}

/** An element of the page that a plug-in fills. Its failure stays inside. */
export function ModeSlot({ render, owner, className, tag: Tag = 'div' }: ModeSlotProps) {
  const slot = useRef<HTMLDivElement & HTMLSpanElement>(null);
  useLayoutEffect(
    () => (slot.current ? draw(slot.current, render, owner) : undefined),
    [render, owner],
  );
  return <Tag ref={slot} className={className} />;
}

function draw(element: HTMLElement, render: SlotRender, owner: string): () => void {
  const fail = (error: unknown) => {
    const message = modeErrorText(error);
    element.textContent = `${owner}: ${message}`;
    appLog('error', '모드', `${owner} 가 칸을 그리지 못했다 — ${message}`);
    notice(`${owner} 가 칸을 그리지 못했어요`, { tone: 'error' });
  };
  let cleanUp: unknown;
  try {
    cleanUp = render(element);
    if (cleanUp instanceof Promise) cleanUp.catch(fail);
  } catch (error) {
    fail(error);
  }
  return () => {
    try {
      if (typeof cleanUp === 'function') cleanUp();
    } catch {
      // The slot is going away; there is nothing left to save.
    }
    element.replaceChildren();
  };
}
