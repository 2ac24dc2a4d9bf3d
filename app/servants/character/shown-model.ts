import { errorText } from '~/base/error-text';
import { readSaved } from '~/base/saved-value';
import { askHost } from '~/base/servant-door';

import type { Figure } from './figure';
import { readModels, type MascotModel, type Named } from './model-files';
import { modelKey, readOwn, saveOwn } from './own-keys';
import type { Framing } from './placement';
import { leavePortrait, portraitOf } from './portrait-record';

const missing = { missing: '데스크톱 앱에서만 캐릭터를 띄울 수 있어요.' };
export const listModels = async (): Promise<readonly MascotModel[]> =>
  readModels(await askHost('models', {}, missing));

export interface ShownModel {
  figure(): Figure | null;
  choose(model: MascotModel): Promise<void>;
  /** Shows the model that the servant had last. Completes when it is there, or the reason why there is none. */
  begin(): Promise<void>;
}

/** Shows a servant as one of the user's models. `tell` says what went wrong, and "" when it is tried anew. */
export function showModels(
  servant: Named,
  holder: HTMLElement,
  framing: () => Framing,
  tell: (message: string) => void,
): ShownModel {
  let shown: Figure | null = null;
  let loads = 0;

  const choose = async (model: MascotModel) => {
    saveOwn(modelKey, servant.id, model.id);
    const load = ++loads;
    tell('');
    try {
      const figure = await loadFigure(model, holder, framing(), servant);
      if (load !== loads) {
        figure.dispose();
        return;
      }
      shown?.dispose();
      shown = figure;
      figure.canvas.hidden = false;
      figure.frame(framing());
      // A new portrait becomes a new face, so it is only made of a new model.
      if (figure.portrait && portraitOf(servant.id)?.model !== model.id) {
        leavePortrait(servant.id, figure.portrait(), model.id);
      }
    } catch (error) {
      if (load === loads) tell(errorText(error));
    }
  };
  return {
    figure: () => shown,
    choose,
    async begin() {
      try {
        const model = firstChoice(await listModels(), servant.id);
        if (model) await choose(model);
        else tell('문서/Servant 폴더에 .vrm 이나 Live2D 모델을 넣어 주세요.');
      } catch (error) {
        tell(errorText(error));
      }
    },
  };
}

type LoadFigure = (
  model: MascotModel,
  holder: HTMLElement,
  framing: Framing,
  servant: Named,
) => Promise<Figure>;

/** The engines are large, so only the one that the model needs is fetched. */
const loadFigure: LoadFigure = async (model, ...rest) => {
  const load =
    model.kind === 'vrm'
      ? (await import('./vrm-figure')).loadVrm
      : (await import('./live2d-figure')).loadLive2D;
  return load(model, ...rest);
};

/** The model that the servant had last; else one that no other servant has. */
function firstChoice(models: readonly MascotModel[], servantId: string): MascotModel | undefined {
  const own = readOwn(modelKey, servantId);
  const keys = Object.keys(localStorage).filter((key) => key.startsWith(`${modelKey}:`));
  const taken = new Set(keys.map(readSaved));
  return (
    models.find(({ id }) => id === own) ?? models.find(({ id }) => !taken.has(id)) ?? models[0]
  );
}
