import { desktopShell, type ViewRecord } from '~/base/desktop-door';
import { deviceChoice } from '~/base/device-choice';
import { fieldsOf, jsonIn } from '~/base/fields';
import { readSaved } from '~/base/saved-value';
import { askHost } from '~/base/servant-door';
import { readFeeling, type Feeling } from '~/guild/heart/feeling';
import { onSpeechStyle, speechStyle } from '~/guild/voice/speech-record';

import { openFigureMenu } from './figure-menu';
import { followPointer } from './figure-pointer';
import { standFigure } from './figure-stand';
import { newLife, startFrames } from './frame-loop';
import { followMusic } from './music-following';
import { takeOverOlderKeys } from './own-keys';
import type { Point } from './placement';
import { showModels } from './shown-model';
import { makeSpeechBubble } from './speech-bubble';

import './character-window.css';

const noteTime = 6_000;

/**
 * Draws the window in which a servant stands on the desktop. It only reads what others keep. Completes when the
 * figure is there, or the reason why there is none.
 */
export async function mountMascot(root: HTMLElement): Promise<void> {
  const shell = desktopShell();
  const { servantId = '', title = '' } = shell?.view ?? {};
  document.title = title || 'Vesk';
  takeOverOlderKeys(servantId);
  followTheme();
  const life = newLife(feelingOf(servantId));

  const figure = elementOf('vk-mascot-figure');
  const holder = elementOf('vk-mascot-canvas');
  const note = elementOf('vk-mascot-note');
  holder.role = 'button';
  holder.ariaHasPopup = 'menu';
  holder.ariaLabel = '바탕화면 캐릭터 · 끌어서 이동 · 오른쪽 클릭으로 메뉴';
  holder.tabIndex = 0;
  note.role = 'status';
  note.hidden = true;
  const bubble = makeSpeechBubble(servantId, life, () => letThrough(true));
  figure.append(bubble.element, holder, note);
  root.className = 'vk-mascot';
  root.replaceChildren(figure);

  let noteTimer: ReturnType<typeof setTimeout> | undefined;
  const tell = (message: string) => {
    clearTimeout(noteTimer);
    note.textContent = message;
    note.hidden = message === '';
    letThrough(note.hidden);
  };
  const tellShortly = (message: string) => {
    tell(message);
    noteTimer = setTimeout(() => tell(''), noteTime);
  };

  const stand = standFigure(servantId, root, figure);
  const { room } = stand;
  const model = showModels({ id: servantId, name: title }, holder, stand.framing, tell);
  // A window of its own is the figure's all over.
  const hits = ({ x, y }: Point) => !room.isSeeThrough || (model.figure()?.hit(x, y) ?? false);
  let isMenuOpen = false;
  const letThrough = followPointer({
    root,
    holder,
    life,
    ...stand,
    hits,
    isBusy: () => isMenuOpen,
  });

  let isFirst = true;
  const music = followMusic(life, () => isFirst, tellShortly);
  const followWindows = (windows: readonly ViewRecord[]) => {
    const first = windows.find(({ kind }) => kind === 'mascot');
    isFirst = !first || first.servantId === servantId;
    if (!isFirst) music.stop();
    stand.standBeside(windows);
  };

  const openMenu = (at: Point) => {
    if (isMenuOpen) return;
    isMenuOpen = true;
    letThrough(false);
    void openFigureMenu({ servantId, stand, model, music }, at, () => {
      isMenuOpen = false;
      letThrough(true);
    });
  };
  holder.addEventListener('contextmenu', (event) => {
    event.preventDefault();
    const at = { x: event.clientX, y: event.clientY };
    if (hits(at)) openMenu(at);
  });
  holder.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' && event.key !== ' ') return;
    event.preventDefault();
    const { left, top, width, height } = figure.getBoundingClientRect();
    openMenu({ x: left + width / 2, y: top + height / 2 });
  });

  const followStyle = () => {
    bubble.close();
    shell?.captionWindow?.(speechStyle() === 'subtitle').catch(() => undefined);
  };
  onSpeechStyle(followStyle);
  followStyle();
  window.addEventListener('storage', ({ key }) => {
    if (key === feelingKey) life.feeling = feelingOf(servantId);
  });
  letThrough(true);
  startFrames(life, model.figure, (pulse) => {
    askHost('beat.pulse', { ...pulse }).catch(() => undefined);
  });
  shell?.onWindows?.(followWindows);
  followWindows((await shell?.getWindows?.().catch(() => [])) ?? []);
  await model.begin();
}

/** The main window keeps them. */
const feelingKey = 'vesk-servant-feeling-v1';

const feelingOf = (servantId: string): Feeling =>
  readFeeling(fieldsOf(jsonIn(readSaved(feelingKey)))[servantId]);

/** The page was painted in the theme that held when it opened. */
function followTheme(): void {
  const theme = deviceChoice('vesk-theme', ['light', 'dark'], 'light');
  theme.subscribe(() => {
    document.documentElement.dataset.theme = theme.get();
  });
}

function elementOf(name: string): HTMLElement {
  const element = document.createElement('div');
  element.className = name;
  return element;
}
