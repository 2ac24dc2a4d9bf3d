import { useEffect, useState, type ComponentType, type ReactNode } from 'react';

import { errorText, isFileMissing } from '~/base/error-text';

/** A screen whose code comes when it is first shown, or ahead of that by `preload`. */
export interface LazyScreen<Props> {
  (props: Props): ReactNode;
  /** Fetches the code, at the latest now. A failure is forgotten: showing the screen tries again. */
  preload(): Promise<void>;
}

const expected: (() => Promise<void>)[] = [];

/** A `lazyScreen` that the user will probably open: `preloadScreens` fetches it, too. */
export function expectedScreen<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
  waiting?: ReactNode,
): LazyScreen<Props> {
  const screen = lazyScreen(load, waiting);
  expected.push(screen.preload);
  return screen;
}

/**
 * Fetches the expected screens, so that they open at once. For when the page has nothing else to do. One after another:
 * on a slow line, what the user asks for meanwhile would come after all of them.
 */
export async function preloadScreens(): Promise<void> {
  for (const preload of expected) await preload();
}

const usualWaiting = (
  <p className="vk-wait is-screen" role="status">
    불러오는 중…
  </p>
);

/** Why a file didn't come; at the second try it may well be that a newer Vesk has other files. */
const missingText = (tries: number): string =>
  tries === 0
    ? '필요한 파일을 받지 못했어요. 네트워크에 이어져 있는지 보고 다시 시도해 주세요.'
    : '필요한 파일을 아직 받지 못했어요. 그사이 Vesk가 새로워졌으면 다시 불러와야 해요.';

/**
 * Makes a screen of its own download: `lazyScreen(() => import('./map').then((file) => file.Map))`.
 * Until it has arrived `waiting` is shown, in its place; when it can't be fetched, the user may try again.
 */
export function lazyScreen<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
  waiting: ReactNode = usualWaiting,
): LazyScreen<Props> {
  let Loaded: ComponentType<Props> | undefined;
  let loading: Promise<void> | undefined;
  const fetchOnce = (): Promise<void> =>
    (loading ??= load()
      .then((screen) => {
        Loaded = screen;
      })
      .finally(() => {
        loading = undefined;
      }));

  function Screen(props: Props) {
    const [state, setState] = useState<{ readonly error?: unknown; readonly tries: number }>({
      tries: 0,
    });
    const { tries, error } = state;
    // It may arrive after this was drawn and before the effect runs.
    const isDrawn = Loaded !== undefined;
    useEffect(() => {
      if (isDrawn) return undefined;
      let isShown = true;
      const tell = (next: { readonly error?: unknown }) => isShown && setState({ ...next, tries });
      fetchOnce().then(
        () => tell({}),
        (failure: unknown) => tell({ error: failure }),
      );
      return () => {
        isShown = false;
      };
    }, [isDrawn, tries]);
    if (Loaded) return <Loaded {...props} />;
    if (error === undefined) return waiting;
    return (
      <div className="vk-fail is-screen" role="alert">
        <h2>화면을 불러오지 못했어요</h2>
        {isFileMissing(error) ? <p>{missingText(tries)}</p> : <pre>{errorText(error)}</pre>}
        <div className="vk-actions">
          <button
            type="button"
            className="vk-button"
            onClick={() => setState({ tries: tries + 1 })}
          >
            다시 시도
          </button>
          {tries > 0 && (
            <button type="button" className="vk-button" onClick={() => location.reload()}>
              다시 불러오기
            </button>
          )}
        </div>
      </div>
    );
  }
  const preload = async () => {
    if (!Loaded) await fetchOnce().catch(() => undefined);
  };
  return Object.assign(Screen, { preload });
}
