import { errorText } from '~/base/error-text';
import { fieldsOf, isRecord } from '~/base/fields';

/** What a plug-in says of itself. */
export interface ModeManifest {
  readonly id: string;
  readonly name: string;
  readonly version: string;
  readonly author: string;
  readonly description: string;
  readonly isDesktopOnly: boolean;
}

/** What became of a manifest.json. Without a manifest, or with an error, the plug-in never runs. */
export interface ReadManifest {
  readonly manifest: ModeManifest | null;
  /** It is a plug-in of the older kind, which ran apart from the page. */
  readonly legacy: boolean;
  /** Why it can't run, for the user. */
  readonly error: string | null;
}

const refused = (error: string, legacy = false): ReadManifest => ({
  manifest: null,
  legacy,
  error,
});

export function parseModeManifest(folder: string, text: string): ReadManifest {
  let json: unknown;
  try {
    json = JSON.parse(text);
  } catch (error) {
    return refused(`manifest.json 을 읽지 못했어요 — ${errorText(error)}`);
  }
  if (!isRecord(json)) {
    return refused('manifest.json 을 읽지 못했어요 — 중괄호로 묶은 JSON 이 아니에요');
  }
  if ('apiVersion' in json) {
    return refused('옛 격리 모드(apiVersion) — 새 앱에서는 돌리지 않아요', true);
  }
  const fields = fieldsOf(json);
  const field = (name: string, longest: number, otherwise = ''): string => {
    const value = fields[name];
    return (typeof value === 'string' && value.trim().slice(0, longest)) || otherwise;
  };
  const manifest = {
    id: field('id', 80, folder),
    name: field('name', 80, folder),
    version: field('version', 40, '0.0.0'),
    author: field('author', 100),
    description: field('description', 400),
    isDesktopOnly: fields.isDesktopOnly === true,
  };
  return { manifest, legacy: false, error: null };
}
