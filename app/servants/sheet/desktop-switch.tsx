import type { ServantRecord } from '~/guild/people/servant-record';
import { canShowMascot, setMascotShown, useShownMascots } from '~/guild/people/shown-servants';

/** Puts the servant's character on the desktop. It shows what the desktop says, not what was pressed. */
export function DesktopSwitch({ servant }: { readonly servant: ServantRecord }) {
  const isShown = useShownMascots().has(servant.id);
  if (!canShowMascot()) return null;
  return (
    <button
      type="button"
      className="vk-switch"
      role="switch"
      aria-checked={isShown}
      title="이 서번트의 캐릭터를 바탕화면에 세워요 — 앱을 다시 켜도 그대로예요"
      onClick={() => void setMascotShown(servant, !isShown).catch(() => undefined)}
    >
      바탕화면
    </button>
  );
}
