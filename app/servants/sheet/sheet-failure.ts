import { useCallback, useEffect, useRef, useState } from 'react';

import { notice } from '~/ui/notices';

/** Why something couldn't be done, for a `SheetError`. Once that is gone, a notice tells it. */
export function useSheetFailure(): readonly [string, (reason: string) => void] {
  const [failure, setFailure] = useState('');
  const isShown = useRef(false);
  useEffect(() => {
    isShown.current = true;
    return () => {
      isShown.current = false;
    };
  }, []);
  const tell = useCallback((reason: string) => {
    if (isShown.current) setFailure(reason);
    else if (reason !== '')
      notice(`서번트 설정을 저장하지 못했어요 — ${reason}`, { tone: 'error' });
  }, []);
  return [failure, tell];
}
