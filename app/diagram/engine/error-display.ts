const overDrawing =
  'position:relative;height:1.3em;margin-top:-1.3em;line-height:1.3;font-size:0.8em;' +
  'color:var(--dravik-error,#e45756);white-space:nowrap;overflow:hidden;text-overflow:ellipsis;';
const inPlaceOfDrawing =
  'margin:0;font-size:0.8em;font-family:var(--dravik-font-mono,monospace);' +
  'color:var(--dravik-error,#e45756);white-space:pre-wrap;';

/**
 * Shows failures inside an element: whole in place of a drawing, or as one line over the drawing, which is dimmed.
 * Without an error everything is as before.
 */
export function createErrorDisplay(
  element: HTMLElement,
): (error: unknown, drawing: SVGElement | undefined) => void {
  let box: HTMLElement | undefined;
  return (error, drawing) => {
    if (drawing) drawing.style.opacity = error === undefined ? '' : '0.4';
    if (error === undefined) {
      box?.remove();
      box = undefined;
      return;
    }
    if (!box) {
      box = element.ownerDocument.createElement('div');
      box.className = 'dravik dravik-error';
    }
    const message = messageOf(error);
    box.textContent = drawing ? oneLine(message) : message;
    box.title = drawing ? message : '';
    box.style.cssText = drawing ? overDrawing : inPlaceOfDrawing;
    if (drawing) element.append(box);
    else element.replaceChildren(box);
  };
}

const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error));

/** The first and the last line: what happened and what was expected. */
function oneLine(message: string): string {
  const lines = message.split('\n').filter((line) => line.trim());
  const first = lines[0] ?? '';
  const last = lines.at(-1) ?? '';
  return lines.length > 1 ? `${first} ${last}` : first;
}
