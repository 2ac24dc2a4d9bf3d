import { EditorView } from '@codemirror/view';

/**
 * The kit brings a look of its own in rules outside the cascade layers, which win over every style
 * sheet in them. Here they step back, so that `scroll-text.css` says how the text looks, and what
 * only the kit draws, caret and selection, takes our colours.
 */
export const kitLook = EditorView.theme({
  '&.cm-focused': { outline: 'none' },
  // Boxes glow and ticks reach beyond the text's edge.
  '.cm-scroller': { fontFamily: 'inherit', lineHeight: 'inherit', overflow: 'visible' },
  '.cm-content': { padding: '0' },
  '.cm-lineWrapping': { wordBreak: 'revert-layer' },
  '.cm-line': { padding: 'revert-layer' },

  '.cm-cursor': { borderLeft: '2px solid var(--vk-lit)', marginLeft: '-1px' },
  '.cm-selectionBackground': { background: 'var(--vk-wash-2)' },
  '&.cm-editor.cm-focused > .cm-scroller > .cm-selectionLayer .cm-selectionBackground': {
    background: 'var(--vk-halo)',
  },
  '&.cm-focused > .cm-scroller > .cm-cursorLayer': {
    // For half a minute after each move: for a blinking that never ends the browser works all day.
    animationIterationCount: '27 !important',
  },
  '@media (prefers-reduced-motion: reduce)': {
    // The kit writes the blinking into the element's own style.
    '&.cm-focused > .cm-scroller > .cm-cursorLayer': { animation: 'none !important' },
  },
});
