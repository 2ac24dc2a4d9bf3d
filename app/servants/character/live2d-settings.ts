import { fieldsOf, type Fields } from '~/base/fields';

import { foreignAddress, isModelAddress, type MascotModel } from './model-files';

interface Live2DSettings {
  /** What the engine reads, with the address that the model's files are named from. */
  readonly json: Fields & { readonly url: string };
  /** The addresses of the model's textures. */
  readonly textures: readonly string[];
}

/** What belongs to a Live2D model. Fails unless all of it lies among the user's models. */
export async function readSettings({ url, name }: MascotModel): Promise<Live2DSettings> {
  const address = new URL(url, location.href).href;
  const answer = await fetch(address);
  const json = fieldsOf(await answer.json().catch(() => null));
  const files = fieldsOf(json.FileReferences);
  if (!answer.ok || !files.Moc) throw new Error(`${name} 은(는) Live2D 모델이 아니에요.`);
  const addressesIn = (value: unknown) =>
    textsIn(value).map((file) => (URL.canParse(file, address) ? new URL(file, address).href : ''));
  if (!addressesIn(files).every(isModelAddress)) throw new Error(foreignAddress);
  return { json: { ...json, url: address }, textures: addressesIn(files.Textures) };
}

/** All texts in a value, however deep they lie. */
const textsIn = (value: unknown): readonly string[] =>
  typeof value === 'string'
    ? [value]
    : typeof value === 'object' && value !== null
      ? Object.values(value).flatMap(textsIn)
      : [];
