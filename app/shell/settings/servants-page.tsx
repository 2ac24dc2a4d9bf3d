import { AllServantsRows } from '~/servants/sheet/all-servants-rows';
import { SettingsCard } from '~/ui/settings-rows';

/** What holds for all servants. */
export const ServantsPage = () => (
  <SettingsCard title="모든 서번트">
    <AllServantsRows />
    <p>
      서번트마다 다른 것(캐릭터 · 목소리 · 두뇌 · 바탕화면에 띄우기)은 레일의 서번트 단계에서
      바꿔요.
    </p>
  </SettingsCard>
);
