import { isSecondaryWindow } from '~/base/desktop-door';

/** What stands where a room would be, and why. */
export const NobodyHere = () => (
  <p className="vk-empty" style={{ margin: 'auto' }}>
    {isSecondaryWindow() ? '서번트는 Vesk의 메인 창에서 답해요.' : '계약한 서번트가 없어요.'}
  </p>
);
