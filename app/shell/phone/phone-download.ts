import { appLog } from '~/base/app-log';
import { errorText } from '~/base/error-text';
import { isPhoneLayout, onPhoneLayout } from '~/ui/phone-width';

/** Fetches what only a narrow screen needs as soon as the screen is one, and starts it. */
export function startPhoneDownload(): () => void {
  let stop = () => {};
  const follow = () => {
    if (!isPhoneLayout()) return;
    stopFollowing();
    import('./pane-rules').then(
      ({ startPhonePanes }) => {
        stop = startPhonePanes();
      },
      (error: unknown) => appLog('warn', '화면', `폰 화면을 준비하지 못했다 — ${errorText(error)}`),
    );
  };
  const stopFollowing = onPhoneLayout(follow);
  follow();
  return () => {
    stopFollowing();
    stop();
  };
}
