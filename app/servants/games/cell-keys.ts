import { useState, type FocusEvent, type KeyboardEvent } from 'react';

/** The cell that an arrow key, Home or End leads to, in rows of so many. The same one where it leads nowhere. */
function cellAfter(key: string, at: number, count: number, perRow: number): number {
  const column = at % perRow;
  const steps = new Map([
    ['ArrowLeft', column > 0 ? -1 : 0],
    ['ArrowRight', column < perRow - 1 ? 1 : 0],
    ['ArrowUp', -perRow],
    ['ArrowDown', perRow],
    ['Home', -column],
    ['End', Math.min(perRow - 1, count - 1) - column],
  ]);
  const next = at + (steps.get(key) ?? 0);
  return next >= 0 && next < count ? next : at;
}

/**
 * Makes many buttons one stop of the Tab key, on which the arrow keys walk. The cell `at` takes `tabIndex` 0, all
 * others -1; `keys` go to the element around them, which holds no other buttons.
 */
export function useCellKeys(start: number, perRow = Infinity) {
  const [at, setAt] = useState(start);
  const cellsIn = (place: HTMLElement) => [...place.querySelectorAll('button')];
  return {
    at,
    keys: {
      onFocus({ currentTarget, target }: FocusEvent<HTMLElement>) {
        setAt(cellsIn(currentTarget).findIndex((cell) => cell === target));
      },
      onKeyDown(event: KeyboardEvent<HTMLElement>) {
        if (event.ctrlKey || event.metaKey || event.altKey) return;
        const cells = cellsIn(event.currentTarget);
        const from = cells.findIndex((cell) => cell === event.target);
        const next = cellAfter(event.key, from, cells.length, Math.min(perRow, cells.length));
        if (next === from) return;
        event.preventDefault();
        cells[next]?.focus();
      },
    },
  };
}
