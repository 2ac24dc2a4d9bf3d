import type { MouseEvent } from 'react';

/** For `onMouseDown`: pressed with the mouse, the control leaves the focus to the text that is being written. */
export const leaveFocus = (event: MouseEvent): void => event.preventDefault();
