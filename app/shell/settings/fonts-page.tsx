import { SettingsCard } from '~/ui/settings-rows';

import { FontPicker } from './font-picker';

/** The faces that text is set in. */
export const FontsPage = () => (
  <SettingsCard title="글꼴">
    <FontPicker label="인터페이스" slot="font" usual="Pretendard" hint="레일 · 바 · 패널" />
    <FontPicker label="스크롤" slot="scrollFont" usual="Pretendard" hint="글 쓰는 본문" />
    <FontPicker label="고정폭" slot="mono" usual="Cascadia Mono" hint="코드 · 코드 블록" />
    <p>한글이 없는 글꼴을 고르면 한글은 기본 글꼴로 나와요.</p>
  </SettingsCard>
);
