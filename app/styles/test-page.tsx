import type { ReactNode } from 'react';
import { flushSync } from 'react-dom';
import { createRoot, type Root } from 'react-dom/client';

import '~/styles/tokens.css';
import '~/styles/page.css';

let root: Root | undefined;

/** For tests in a browser: draws into a page with the real style sheets, in place of what was there. */
export function drawPage(content: ReactNode): void {
  if (!root) {
    const page = document.createElement('main');
    document.body.append(page);
    root = createRoot(page);
  }
  flushSync(() => root?.render(content));
}

export function clearPage(): void {
  root?.unmount();
  root = undefined;
  document.querySelector('main')?.remove();
}
