import { useEffect, useState } from 'react';

import { minute } from '~/base/durations';
import { keepTime } from '~/base/page-life';

/** How long ago something was, such as "3시간 전". What lies ahead counts as "방금". */
export function relativeTime(then: number, now: number): string {
  const minutes = Math.max(0, now - then) / minute;
  const days = minutes / 60 / 24;
  if (minutes < 1) return '방금';
  if (minutes < 60) return `${Math.floor(minutes)}분 전`;
  if (days < 1) return `${Math.floor(minutes / 60)}시간 전`;
  if (days < 7) return `${Math.floor(days)}일 전`;
  if (days < 30) return `${Math.floor(days / 7)}주 전`;
  if (days < 365) return `${Math.floor(days / 30)}개월 전`;
  return `${Math.floor(days / 365)}년 전`;
}

/** The same moment in full, such as "2026년 11월 4일 09:05". */
export const fullTime = (time: number): string =>
  new Date(time).toLocaleString('ko', { dateStyle: 'long', timeStyle: 'short', hourCycle: 'h23' });

/**
 * For screens: the current time, told anew at each full minute, or multiple of so many ms. Null stands still.
 */
export function useNow(step: number | null = minute): number {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    if (step === null) return undefined;
    return keepTime(() => setNow(Date.now()), step);
  }, [step]);
  return now;
}
