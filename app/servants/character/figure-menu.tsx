import { createRoot } from 'react-dom/client';

import { desktopShell } from '~/base/desktop-door';
import { chattyMode, toggleChatty } from '~/guild/chatter/chatty-switch';
import { setSpeechStyle, speechStyle } from '~/guild/voice/speech-record';
import { Menu, type MenuItem } from '~/ui/menu';

import type { FigureStand } from './figure-stand';
import type { MusicFollowing } from './music-following';
import { modelKey, readOwn } from './own-keys';
import type { Point } from './placement';
import { listModels, type ShownModel } from './shown-model';

interface FigureMenuOptions {
  readonly servantId: string;
  readonly stand: FigureStand;
  readonly model: ShownModel;
  readonly music: MusicFollowing;
}

/** Opens a figure's menu at a point of the window. `onClose` runs before what was chosen. */
export async function openFigureMenu(
  options: FigureMenuOptions,
  at: Point,
  onClose: () => void,
): Promise<void> {
  const items = await itemsOf(options);
  const root = createRoot(document.createElement('div'));
  const close = () => {
    root.unmount();
    onClose();
  };
  root.render(<Menu label="캐릭터" items={items} at={at} onClose={close} />);
}

async function itemsOf({
  servantId,
  stand,
  model: shown,
  music,
}: FigureMenuOptions): Promise<readonly MenuItem[]> {
  const leave = { label: '바탕화면에서 내리기', run: () => desktopShell()?.close() };
  const models = await listModels().catch(() => null);
  // Without the shell, nothing else can be done.
  if (!models) return [leave];
  const current = readOwn(modelKey, servantId) ?? models[0]?.id;
  const isBust = stand.framing() === 'bust';
  const isSubtitle = speechStyle() === 'subtitle';
  const items: readonly MenuItem[] = [
    ...models.map((model) => ({
      label: model.name,
      ...(model.id === current && { icon: 'check' as const }),
      run: () => shown.choose(model),
    })),
    {
      label: isBust ? '전신 보기' : '상반신만 보기',
      run() {
        stand.setFraming(isBust ? 'full' : 'bust');
        shown.figure()?.frame(stand.framing());
      },
    },
    { label: chattyMode() === 'on' ? '수다 끄기' : '수다 켜기', run: toggleChatty },
    music.isOn()
      ? { label: '음악에 리듬 타기 끄기', run: music.stop }
      : { label: '음악에 리듬 타기', run: music.start },
    {
      label: isSubtitle ? '말풍선으로 말하기' : '자막으로 말하기',
      run: () => setSpeechStyle(isSubtitle ? 'bubble' : 'subtitle'),
    },
    leave,
  ];
  return items.map((item) => ({ icon: <svg width="16" height="16" aria-hidden />, ...item }));
}
