import { appLog } from '~/base/app-log';
import { localGet, localPut, localScan } from '~/base/device-database';
import { fieldsOf } from '~/base/fields';

/** Takes over, once, what an older version of Vesk knew of this history: the fullest of its ledgers. */
export async function adoptOldBaseline(
  userId: string,
  syncId: string,
  baselineKey: string,
): Promise<void> {
  if ((await localGet(baselineKey)) !== undefined) return;
  const prefix = `sync-baseline:${userId}:${syncId}:`;
  let fullest:
    | { readonly key: string; readonly value: unknown; readonly count: number }
    | undefined;
  for (const [key, value] of await localScan(prefix)) {
    const count = Object.keys(fieldsOf(value)).length;
    if (key !== baselineKey && count > (fullest?.count ?? -1)) fullest = { key, value, count };
  }
  if (!fullest) return;
  await localPut(baselineKey, fullest.value);
  const count = fullest.count.toLocaleString('ko');
  const vault = fullest.key.slice(prefix.length, prefix.length + 12);
  appLog('info', '동기화', `옛 앱의 동기화 장부를 넘겨받았다(${count}개 파일) — ${vault}…`);
}
