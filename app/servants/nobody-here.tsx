import { isSecondaryWindow } from '~/base/desktop-door';
import { useRoomGame } from '~/guild/games/activities';
import { usePicked } from '~/guild/talk/talk-lines';

import { servantRoomOf } from './rooms';

/** What stands where a room would be, and why. */
export function NobodyHere({ room }: { readonly room: string | null }) {
  const picked = usePicked();
  const game = useRoomGame(room ?? servantRoomOf(picked?.id ?? ''));
  const elsewhere = game ? '이 판은 큰 창에서 이어져요.' : '서번트는 Vesk의 메인 창에서 답해요.';
  return (
    <p className="vk-empty" style={{ margin: 'auto' }}>
      {isSecondaryWindow() ? elsewhere : '계약한 서번트가 없어요.'}
    </p>
  );
}
