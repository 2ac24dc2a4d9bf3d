import { isSecondaryWindow } from '~/base/desktop-door';
import { notice } from '~/ui/notices';
import { isPhoneLayout, onPhoneLayout } from '~/ui/phone-width';
import { saveState } from '~/vault/documents/documents';

/** The status line of the main window tells it, where there is room for one. */
const isToldElsewhere = (): boolean => !isSecondaryWindow() && !isPhoneLayout();

/** Tells that a scroll could not be saved, for as long as that is so. */
export function startSaveNotice(): () => void {
  let told: string | null = null;
  let dismiss: () => void = () => undefined;
  const follow = () => {
    const error = isToldElsewhere() ? null : saveState.get().error;
    if (error === told) return;
    dismiss();
    told = error;
    if (error !== null)
      dismiss = notice(`저장하지 못했어요 — ${error}`, { tone: 'error', timeout: 0 });
  };
  follow();
  const stops = [saveState.subscribe(follow), onPhoneLayout(follow)];
  return () => stops.forEach((stop) => stop());
}
