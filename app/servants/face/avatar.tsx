import { useEffect, useState } from 'react';

import { servantSeed } from '~/grammar/servant-seed';
import type { ServantRecord } from '~/guild/people/servant-record';

import { avatarUrl } from './avatar-url';
import { faceOf } from './face-drawing';

import './face.css';

interface ServantAvatarProps {
  readonly servant: Pick<ServantRecord, 'id' | 'name' | 'avatar' | 'seed'>;
  readonly size?: 'tiny' | 'small' | 'medium' | 'large';
  /** The lamp in its window is on: it is making an answer, or waits in an empty room. */
  readonly lit?: boolean;
}

/** A servant's face at its window: its photo, or a drawing of its own with the first letter of its name. */
export function ServantAvatar({ servant, size = 'medium', lit = false }: ServantAvatarProps) {
  const url = useAvatarUrl(servant.avatar);
  const states = [size !== 'medium' && `is-${size}`, url && 'is-photo', lit && 'is-lit'];
  return (
    <i className={['vk-face', ...states.filter(Boolean)].join(' ')} aria-hidden>
      {url === null ? (
        <Drawing seed={servantSeed(servant)} letter={avatarInitial(servant.name)} />
      ) : (
        <img src={url} alt="" draggable={false} />
      )}
    </i>
  );
}

/** Null until the picture was read, and where there is none. */
function useAvatarUrl(path: string | undefined): string | null {
  const [found, setFound] = useState<{ readonly path: string; readonly url: string | null }>();
  useEffect(() => {
    if (!path) return undefined;
    let isCurrent = true;
    void avatarUrl(path).then((url) => isCurrent && setFound({ path, url }));
    return () => {
      isCurrent = false;
    };
  }, [path]);
  return found && found.path === path ? found.url : null;
}

/** The letter that stands for a servant. */
const avatarInitial = (name: string): string => (Array.from(name.trim())[0] ?? '?').toUpperCase();

/** Capitals are lower than Korean syllables of the same size. */
const isLow = (letter: string) => letter < '\u0500';

function Drawing({ seed, letter }: { readonly seed: number; readonly letter: string }) {
  const { crown, head } = faceOf(seed);
  const lift = `translate(0 ${head.lift})`;
  return (
    <svg viewBox="0 0 40 40">
      {crown.line && (
        <g className="is-crown is-ears">
          <path className="is-head" d={crown.line} transform={lift} />
        </g>
      )}
      {crown.bare && (
        <g className="is-crown">
          <path d={crown.bare} transform={lift} />
        </g>
      )}
      <path className="is-head is-skull" d={head.line} />
      {crown.solid && (
        <g className="is-crown">
          <path className="is-solid" d={crown.solid} transform={lift} />
        </g>
      )}
      {head.blush && <path className="is-blush" d={head.blush} />}
      <text className={isLow(letter) ? 'is-low' : undefined}>{letter}</text>
    </svg>
  );
}
