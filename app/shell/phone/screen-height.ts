import { isPhoneLayout } from '~/ui/phone-width';

/** Keeps the page as high as what the keyboard on the screen leaves free. */
export function startScreenHeight(): () => void {
  const screen = window.visualViewport;
  if (!screen) return () => undefined;
  const follow = () => {
    const { height, scale, offsetTop } = screen;
    // Who looks closer sees less of a page that stays as high as it was.
    const free = Math.round(height * scale);
    document.documentElement.style.setProperty('--vk-app-h', `${free}px`);
    const isPushedUp = window.scrollY !== 0 || offsetTop !== 0;
    if (isPushedUp && scale === 1 && isPhoneLayout()) window.scrollTo(0, 0);
  };
  follow();
  screen.addEventListener('resize', follow);
  screen.addEventListener('scroll', follow);
  return () => {
    screen.removeEventListener('resize', follow);
    screen.removeEventListener('scroll', follow);
    document.documentElement.style.removeProperty('--vk-app-h');
  };
}
