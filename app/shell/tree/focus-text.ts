import { isPhoneLayout } from '~/ui/phone-width';

/**
 * Puts the cursor into the scroll of the focused pane. Not on a phone, where the keyboard would cover
 * half of what the user came to read.
 */
export function focusText(): void {
  if (isPhoneLayout()) return;
  document.querySelector<HTMLElement>('.vk-pane[data-current] [contenteditable="true"]')?.focus();
}
