import { notice } from '~/ui/notices';
import { saveState } from '~/vault/documents/documents';

/** Tells that a scroll could not be saved, for as long as that is so. */
export function startSaveNotice(): () => void {
  let told: string | null = null;
  let dismiss: () => void = () => undefined;
  const follow = () => {
    const { error } = saveState.get();
    if (error === told) return;
    dismiss();
    told = error;
    if (error !== null)
      dismiss = notice(`저장하지 못했어요 — ${error}`, { tone: 'error', timeout: 0 });
  };
  follow();
  return saveState.subscribe(follow);
}
