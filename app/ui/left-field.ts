import type { FocusEvent } from 'react';

/**
 * For `onBlur`: whether the user has left the field. When another window comes to the front, they haven't: what they
 * were typing goes on when they are back.
 */
export const isLeft = ({ currentTarget }: FocusEvent): boolean =>
  document.activeElement !== currentTarget;
