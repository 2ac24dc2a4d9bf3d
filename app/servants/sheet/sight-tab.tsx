import { useEffect, useState } from 'react';

import { joinStops } from '~/base/join-stops';
import type { ServantRecord } from '~/guild/people/servant-record';
import { activityStore } from '~/guild/senses/activity';
import { currentSenses, senseLines } from '~/guild/senses/sense-lines';
import { senseSwitchStore, setSense, type SenseName } from '~/guild/senses/sense-switches';
import { SettingSwitch } from '~/ui/settings-rows';

import { SheetGroup } from './sheet-group';
import { senseRows } from './sense-rows';

/** What servants may perceive, and what they do perceive now. All of them share the switches. */
export function SightTab({ servant: { id } }: { readonly servant: ServantRecord }) {
  const switches = senseSwitchStore.use();
  const perceived = usePerceived(id);
  const isBlind = activityStore.use((activity) => activity?.observing === false);
  const noteOf = ({ sense, on, off, after }: (typeof senseRows)[number]): string => {
    if (!switches[sense]) return off;
    const now = perceived.get(sense);
    const still = after?.(id) ?? '';
    if (now !== undefined) return `지금: ${now} ${still}`.trim();
    if (sense === 'work' && isBlind) return '이 컴퓨터에서는 앞에 있는 앱을 알 수 없어요.';
    return `${on} ${still}`.trim();
  };
  return (
    <SheetGroup
      title="시각"
      note="서번트가 곁에서 알 수 있는 것 — 켠 것만 느끼고, 지금 느끼는 것이 아래에 보여요"
    >
      <p className="vk-hint">
        느낀 것은 생각의 재료가 될 뿐이에요 — 그때마다 말하지 않고, 꺼낼 만한 생각이 될 때만 말해요.
        대답에는 사용자 말과 닿는 것만 실어요. 모든 서번트가 함께 써요.
      </p>
      {senseRows.map((row) => (
        <SettingSwitch
          key={row.sense}
          label={row.label}
          note={noteOf(row)}
          on={switches[row.sense]}
          onToggle={() => setSense(row.sense, !switches[row.sense])}
        />
      ))}
    </SheetGroup>
  );
}

type Perceived = ReadonlyMap<SenseName, string>;

/** Some of what is perceived ends without a word, such as music. */
const step = 5_000;

function usePerceived(servantId: string): Perceived {
  const [perceived, setPerceived] = useState<Perceived>(() => perceive(servantId));
  useEffect(() => {
    const look = () => setPerceived(perceive(servantId));
    const timer = setInterval(look, step);
    const followed = [senseSwitchStore, ...senseLines.flatMap(({ follows }) => follows)];
    const stopFollowing = joinStops(followed.map((store) => store.subscribe(look)));
    return () => {
      clearInterval(timer);
      stopFollowing();
    };
  }, [servantId]);
  return perceived;
}

const perceive = (servantId: string): Perceived =>
  new Map(
    currentSenses({ now: Date.now(), servantId, by: 'settings' }).map(({ sense, text }) => [
      sense,
      text,
    ]),
  );
