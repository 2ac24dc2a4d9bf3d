import { useEffect, useRef, useState } from 'react';

import { webCall, webTabStore } from '~/workspace/web-tab';

import './web-view.css';

/** The place over which the shell draws the web tab's page. */
export function PageSlot() {
  const box = useRef<HTMLDivElement>(null);
  const [picture, setPicture] = useState('');
  const isEmpty = webTabStore.use(({ url, loading }) => url === '' && !loading);
  useEffect(() => (box.current ? keepPageOver(box.current, setPicture) : undefined), []);
  return (
    <div ref={box} className="vk-web-slot">
      {isEmpty && <p className="vk-empty">주소나 검색어를 적으면 페이지가 여기에 열려요.</p>}
      {picture && <img src={picture} alt="" decoding="sync" />}
    </div>
  );
}

const nothing = () => undefined;

/**
 * Tells the shell where the box is, for as long as nothing lies over it: the shell's page would hide a menu.
 * Meanwhile the box shows the page's last picture.
 */
function keepPageOver(box: HTMLElement, setPicture: (picture: string) => void): () => void {
  let place = '';
  let frame = 0;

  const show = async ({ left: x, top: y, width, height }: DOMRect, own: string) => {
    await webCall('show', { x, y, width, height });
    if (place === own) setPicture('');
  };
  const hide = async (wasShown: boolean) => {
    const picture = wasShown ? await webCall('capture').catch(nothing) : '';
    if (place !== 'hide') return;
    if (typeof picture === 'string' && picture) setPicture(picture);
    await webCall('hide');
  };
  const check = () => {
    frame = 0;
    const area = box.getBoundingClientRect();
    const { left, top, width, height } = area;
    const next = isFree(box, area) ? [left, top, width, height].map(Math.round).join() : 'hide';
    if (next === place) return;
    const wasShown = place !== '' && place !== 'hide';
    place = next;
    (next === 'hide' ? hide(wasShown) : show(area, next)).catch(nothing);
  };
  const checkSoon = () => {
    frame ||= requestAnimationFrame(check);
  };

  const sizes = new ResizeObserver(checkSoon);
  sizes.observe(box);
  const elements = new MutationObserver(checkSoon);
  elements.observe(document.documentElement, { childList: true, subtree: true });
  window.addEventListener('resize', checkSoon);
  // A hidden page has no frames.
  document.addEventListener('visibilitychange', check);
  const interval = setInterval(checkSoon, 400);
  checkSoon();
  return () => {
    place = 'gone';
    cancelAnimationFrame(frame);
    sizes.disconnect();
    elements.disconnect();
    window.removeEventListener('resize', checkSoon);
    document.removeEventListener('visibilitychange', check);
    clearInterval(interval);
    webCall('hide').catch(nothing);
  };
}

/** Whether the box is in view, with nothing over its middle and its corners. */
function isFree(box: HTMLElement, { left, top, right, bottom, width, height }: DOMRect): boolean {
  if (document.hidden || width < 2 || height < 2) return false;
  const inset = 6;
  const points = [
    [left + width / 2, top + height / 2],
    [left + inset, top + inset],
    [right - inset, top + inset],
    [left + inset, bottom - inset],
    [right - inset, bottom - inset],
  ] as const;
  return points.every(([x, y]) => box.contains(document.elementFromPoint(x, y)));
}
