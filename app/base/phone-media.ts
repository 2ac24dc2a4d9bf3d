/**
 * Screens so narrow that they show one pane at a time, and phones however they are held: their shorter side tells
 * them from small windows, and doesn't change with the keyboard. Style sheets write it as `(--phone)`.
 */
export const phoneMedia =
  '((max-width: 640px) or ((pointer: coarse) and ((max-device-width: 480px) or (max-device-height: 480px))))';
