import { fieldsOf, isRecord, textOf, textsOf, type Fields } from '~/base/fields';

/** A character model in the user's folder, as the desktop shell offers it. */
export interface MascotModel {
  readonly id: string;
  readonly name: string;
  readonly kind: 'vrm' | 'live2d';
  readonly url: string;
}

/** The models of a list from the shell, without those of kinds that nobody can draw. */
export const readModels = (list: unknown): readonly MascotModel[] =>
  (Array.isArray(list) ? list : []).flatMap((entry: unknown) => {
    const { id, name, kind, url } = fieldsOf(entry);
    const isKnown = kind === 'vrm' || kind === 'live2d';
    return isKnown && typeof id === 'string' && typeof url === 'string'
      ? [{ id, name: textOf(name) || id, kind, url }]
      : [];
  });

/** What a model is refused with that wants to load something from elsewhere. */
export const foreignAddress = '모델 파일이 바깥 주소를 부릅니다.';

/** What the engines say of a damaged file is English, and no help. */
export const unreadableModel = (name: string): string =>
  `${name} 모델을 읽지 못했어요 — 깨졌거나 아직 복사되는 중일 수 있어요.`;

/** Whether a model may load a file: one of the user's models, or what it holds itself. */
export function isModelAddress(address: string): boolean {
  if (/^(data|blob):/i.test(address)) return true;
  try {
    const { origin, pathname } = new URL(address, location.href);
    return origin === location.origin && pathname.startsWith('/models/');
  } catch {
    return false;
  }
}

/** An optional file beside a model, as JSON with named members; null for anything else. */
export async function fetchBeside(modelUrl: string, name: string): Promise<Fields | null> {
  try {
    const answer = await fetch(new URL(name, new URL(modelUrl, location.href)));
    // The shell says so without a body when there is no such file.
    if (!answer.ok || answer.status === 204) return null;
    const json: unknown = await answer.json();
    return isRecord(json) ? json : null;
  } catch {
    return null;
  }
}

export interface Named {
  readonly id: string;
  readonly name: string;
}

/** How a servant wears a model: what is hidden of it, and what gets another colour. */
interface Look {
  readonly hide: readonly string[];
  readonly recolor: readonly unknown[];
}

export const readLookFile = async (modelUrl: string, servant: Named): Promise<Look | null> =>
  lookForServant(await fetchBeside(modelUrl, 'vesk-look.json'), servant);

/** Servants who share a model may each have a look of their own there. */
export function lookForServant(file: Fields | null, { id, name }: Named): Look | null {
  if (!file) return null;
  const servants = fieldsOf(file.servants);
  const own = fieldsOf(isRecord(servants[name]) ? servants[name] : servants[id]);
  const recolor = own.recolor ?? file.recolor;
  return {
    hide: textsOf(own.hide ?? file.hide),
    recolor: Array.isArray(recolor) ? recolor : [],
  };
}
