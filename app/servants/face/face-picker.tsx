import { useRef, useState } from 'react';

import { errorText } from '~/base/error-text';
import type { ServantRecord } from '~/guild/people/servant-record';
import { Icon } from '~/ui/icon';
import { useKeptFocus } from '~/ui/kept-focus';

import { ServantAvatar } from './avatar';
import { clearFacePicture, storeFacePicture } from './face-picture';

interface FacePickerProps {
  readonly servant: ServantRecord;
  /** Hears why a picture can't be had; "" when another one is tried. */
  readonly onError: (message: string) => void;
}

/** The servant's face, which a press changes. */
export function FacePicker({ servant, onError }: FacePickerProps) {
  const chooser = useRef<HTMLInputElement>(null);
  const [isBusy, setIsBusy] = useState(false);
  const change = async (task: () => Promise<void>) => {
    if (isBusy) return;
    setIsBusy(true);
    onError('');
    try {
      await task();
    } catch (error) {
      onError(errorText(error));
    } finally {
      setIsBusy(false);
    }
  };
  const label = '프로필 사진 바꾸기';
  return (
    <span ref={useKeptFocus<HTMLElement>('button')} className="vk-face-pick">
      <button
        type="button"
        title={label}
        aria-label={label}
        // Not disabled: the focus stays where it is.
        aria-disabled={isBusy}
        onClick={() => chooser.current?.click()}
      >
        <ServantAvatar servant={servant} size="large" />
        <Icon id="pencil" />
      </button>
      {servant.avatar && (
        <button
          type="button"
          className="vk-button is-quiet"
          aria-disabled={isBusy}
          onClick={() => void change(() => clearFacePicture(servant))}
        >
          사진 빼기
        </button>
      )}
      <input
        ref={chooser}
        type="file"
        accept="image/*"
        hidden
        onChange={({ currentTarget }) => {
          const file = currentTarget.files?.[0];
          // Emptied, so that the same file can be chosen again.
          currentTarget.value = '';
          if (file) void change(() => storeFacePicture(servant, file));
        }}
      />
    </span>
  );
}
