import { confirm } from '~/ui/dialogs';
import { grantPhoneStorage, phoneStorageStatus } from '~/vault/opening/phone-storage';
import { isAccountVault } from '~/vault/opening/vault-identity';
import { vaultState } from '~/vault/session';

const askedKey = 'vesk-phone-storage-asked';

const firstOffer =
  '보관함을 휴대폰의 Documents/Vesk 폴더에 둘게요. 다른 앱에서도 같은 노트가 보이고, 앱을 지워도 파일이 남아요.\n\n' +
  '다음 화면에서 Vesk 의 "모든 파일 접근"을 켜 주세요. 켜지 않으면 지금처럼 앱 안에 저장하고, 나중에 계정 › 볼트에서 바꿀 수 있어요.';
const repeatedOffer = '휴대폰 폴더의 보관함을 열려면 Vesk 의 "모든 파일 접근"을 다시 켜 주세요.';

/** Offers once to keep the account's vault where other apps see it, and again when it can't be reached there. */
export function startStorageOffer(): () => void {
  let isAsking = false;
  const follow = () => {
    const { phase, path, error } = vaultState.get();
    const isInsideApp = phase === 'ready' && path === null && isAccountVault();
    const isShutOut = error?.includes('모든 파일 접근') === true;
    if (isAsking || !(isInsideApp || isShutOut)) return;
    isAsking = true;
    offer(isInsideApp)
      .catch(() => undefined)
      .finally(() => {
        isAsking = false;
      });
  };
  follow();
  return vaultState.subscribe(follow);
}

async function offer(isFirst: boolean): Promise<void> {
  const storage = await phoneStorageStatus();
  if (!storage?.supported || storage.ready) return;
  if (isFirst) {
    // Where nothing can be remembered, the question would come back at every start.
    if (localStorage.getItem(askedKey) !== null) return;
    localStorage.setItem(askedKey, '1');
  }
  const isWanted = await confirm(isFirst ? firstOffer : repeatedOffer, {
    title: '휴대폰 폴더에 저장',
    ok: '켜기',
    cancel: '나중에',
  });
  if (isWanted) await grantPhoneStorage();
}
