import { isRecord } from '~/base/fields';
import { storeHolds } from '~/base/patience';
import { phoneShell } from '~/base/phone-door';
import { toDayKey } from '~/grammar/days';
import { openCalendarDay } from '~/notes/calendar/calendar-choice';
import { vaultState } from '~/vault/session';
import { showPhonePane } from '~/workspace/phone-panes';
import { switchStage } from '~/workspace/stage-switch';

import { phoneFeed } from './phone-feed';
import { followPlannedLines } from './planned-lines';
import { phoneWidgetData } from './widget-data';

/** Keeps the widgets of the home screen up to date, and opens the day that was tapped in one. */
export function startPhoneWidgets(): () => void {
  const send = phoneFeed('widgets');
  const stopFollowing = followPlannedLines((lines, now) => {
    const data = phoneWidgetData(lines, now);
    void send({ data }, { ...data, at: 0 });
  });
  const take = () => void takeWidgetOpen().catch(() => undefined);
  window.addEventListener('vesk:mobile-resume', take);
  take();
  return () => {
    stopFollowing();
    window.removeEventListener('vesk:mobile-resume', take);
  };
}

async function takeWidgetOpen(): Promise<void> {
  const asked = await phoneShell()?.request('takeOpen');
  if (!isRecord(asked)) return;
  const { day, compose } = asked;
  const isDay = typeof day === 'string' && /^\d{4}-\d\d-\d\d$/.test(day);
  await storeHolds(vaultState, ({ phase }) => phase === 'ready');
  switchStage('calendar');
  openCalendarDay(isDay ? day : toDayKey(new Date()), compose === true);
  showPhonePane('main');
}
