import {
  useEffect,
  useEffectEvent,
  useState,
  type ChangeEvent,
  type FocusEvent,
  type KeyboardEvent,
} from 'react';

import { errorText } from '~/base/error-text';
import { nameProblem, type ServantRecord } from '~/guild/people/servant-record';
import { getServants, servantById } from '~/guild/people/servants-file';
import { saveProfile } from '~/guild/people/servant-edits';
import { isComposing } from '~/ui/composition';
import { isLeft } from '~/ui/left-field';
import { currentSession } from '~/vault/session';

import { useTypedSaves } from './typed-saves';

type ProfileKey = 'name' | 'epithet' | 'personality' | 'callMe';
type Field = HTMLInputElement | HTMLTextAreaElement;

interface ProfileField {
  readonly text: string;
  /** Takes a text as if it had been typed, and saves it. */
  readonly write: (text: string) => void;
  /** For the element in which the user types. */
  readonly field: {
    readonly value: string;
    readonly onFocus: () => void;
    readonly onChange: (event: ChangeEvent<Field>) => void;
    readonly onBlur: (event: FocusEvent<Field>) => void;
  };
}

/** What was typed over which stored text. */
interface Edit {
  readonly text: string;
  readonly over: string;
  /** It is what is stored, until others change that. */
  readonly isSaved?: boolean;
}

/** What couldn't be saved, by its vault, servant and field, for when the sheet shows the field again. */
const unsaved = new Map<string, Edit>();

/**
 * One text of a servant's profile. It is saved when the field is left, and before what was typed could be lost; what
 * the user is typing or what couldn't be saved stays. `onError` hears why, and "" when there is nothing more to say.
 */
export function useProfileField(
  servant: ServantRecord,
  key: ProfileKey,
  onError: (message: string) => void,
): ProfileField {
  const { id, [key]: stored = '' } = servant;
  const place = [currentSession()?.key, id, key].join(' ');
  const [edit, setEdit] = useState(() => unsaved.get(place) ?? null);
  const [hasFocus, setHasFocus] = useState(false);
  // A text that others have changed meanwhile shows as it is now, unless the user is at it.
  const isCurrent = edit !== null && (edit.over === stored || (hasFocus && !edit.isSaved));
  const text = isCurrent ? edit.text : stored;

  /** While the user is at the field, it keeps what they typed as they typed it. */
  const save = async (typed: string, isDone = true) => {
    const value = key === 'callMe' ? typed.trim() : typed;
    const forget = () => {
      unsaved.delete(place);
      const rest = isDone
        ? null
        : { text: typed, over: servantById(id)?.[key] ?? '', isSaved: true };
      setEdit((latest) => (latest?.text === typed ? rest : latest));
    };
    if (value === stored) {
      forget();
      onError('');
      return;
    }
    const problem = key === 'name' ? nameProblem(value, id, getServants()) : '';
    onError(problem);
    if (problem !== '') return;
    try {
      await saveProfile(id, { [key]: value });
      forget();
    } catch (error) {
      unsaved.set(place, { text: typed, over: stored });
      onError(errorText(error));
    }
  };
  const saveAgain = useEffectEvent(() => {
    if (isCurrent) void save(edit.text);
  });
  useEffect(() => saveAgain(), []);
  useTypedSaves({
    typed: edit?.text ?? null,
    // Others would call the servant by half a name, and its folder would follow.
    whilePausing: key !== 'name',
    save(isLast) {
      if (hasFocus && isCurrent) void save(edit.text, isLast);
    },
  });

  return {
    text,
    write(next) {
      setEdit({ text: next, over: stored });
      void save(next);
    },
    field: {
      value: text,
      onFocus: () => setHasFocus(true),
      onChange: ({ currentTarget: { value } }) => setEdit({ text: value, over: stored }),
      onBlur(event) {
        if (!isLeft(event)) return;
        setHasFocus(false);
        if (isCurrent) void save(edit.text);
      },
    },
  };
}

/** For fields of one line: Enter leaves them. */
export const leaveByEnter = (event: KeyboardEvent<HTMLInputElement>): void => {
  if (event.key !== 'Enter' || isComposing(event.nativeEvent)) return;
  // Else the same key would press the button that gets the focus next.
  event.preventDefault();
  event.currentTarget.blur();
};
