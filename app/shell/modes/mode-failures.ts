import { appLog } from '~/base/app-log';
import { modeErrorText, placeInMode } from '~/base/mode-errors';

/** Tells authors also what failed where nobody waited for it: in a timer, say, or in a write without `await`. */
export function followFailures(): () => void {
  const tell = (error: unknown) => {
    if (placeInMode(error)) appLog('error', '모드', modeErrorText(error));
  };
  const hear = ({ error }: ErrorEvent) => tell(error);
  const hearPromise = ({ reason }: PromiseRejectionEvent) => tell(reason);
  window.addEventListener('error', hear);
  window.addEventListener('unhandledrejection', hearPromise);
  return () => {
    window.removeEventListener('error', hear);
    window.removeEventListener('unhandledrejection', hearPromise);
  };
}
