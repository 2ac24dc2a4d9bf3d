import type { Drawing } from '~/ui/icon-drawings';

// Signs of a score that the faces of many devices lack.

export const fermataDrawing: Drawing = {
  line: 'M4 16.5c.4-5.5 3.6-9 8-9s7.6 3.5 8 9',
  dots: 'M12 15.25h.01',
  width: 3.2,
};

export const halfNoteDrawing: Drawing = {
  line: 'M14.75 16.25V4M14.6 16.4c.5 1.4-.75 3.1-2.7 3.8s-3.9.1-4.4-1.3.75-3.1 2.7-3.8 3.9-.1 4.4 1.3z',
};
