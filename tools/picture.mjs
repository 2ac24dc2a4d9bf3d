// `node tools/picture.mjs` takes the README's picture anew: a vault as somebody may have it, in the desktop's window.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';

import { chromium } from '@playwright/test';

import { findBrowser } from './find-browser.mjs';
import { buildApplication, installPackages, root } from './prepare.mjs';
import { prepareTestBrowser } from './test-browser.mjs';

const scroll = `# 안개 파수꾼
등대의 불이 꺼진 밤에만 나타나는 두 번째 보스. 빛을 아끼게 만들고, 마지막 한 칸은 끝내 쓰게 만드는 싸움이다. ==맞는 순간 왜 맞았는지 알아야 한다==는 원칙은 [[빛 자원 설계]]에서 그대로 가져온다.
> 안개가 무서운 게 아니라, 불을 켤지 말지 고르는 게 무서웠어요. — 서하, 4차 테스트

## 싸움의 리듬
\`\`\`mermaid
flowchart LR
  예고[긴 예고] --> 선택{불을 켤까?} -->|켠다| 공격[짧은 공격]
\`\`\`

## 이번 주
- [x] 예고 동작 0.6초로 늘리기 #등대섬/전투 %11-02
- [/] 등불 패턴 2단계 짜기 #등대섬/전투 %11-04 14:00 !높음
- [ ] 플레이테스트 여섯 명 부르기 #등대섬/테스트 %11-06 19:00
- [ ] 트레일러 첫 컷 고르기 #등대섬/홍보 %11-08 !낮음
`;
const journal = `## 할 일

- [x] 아침 산책하며 대사 녹음 %11-04 08:30
- [ ] 하루 기록 %매일
- [ ] 상점 소개글 둘째 문단 %11-04 19:30

## 일정

- 서하와 음악 회의 %11-04 17:00
`;
const files = {
  'Project/등대섬/등대섬.md': '# 등대섬\n\n[[안개 파수꾼]] · [[빛 자원 설계]]\n',
  'Project/등대섬/전투/안개 파수꾼.md': scroll,
  'Project/등대섬/전투/빛 자원 설계.md': '# 빛 자원 설계\n\n불은 세 칸이다.\n',
  'Project/등대섬/전투/조류 사냥꾼.md': '# 조류 사냥꾼\n',
  'Project/등대섬/테스트/플레이테스트 4차.md':
    '# 플레이테스트 4차\n\n- [ ] 저장 슬롯이 덮이는 버그 %11-02\n',
  'Project/겨울 게임잼/겨울 게임잼.md': '# 겨울 게임잼\n',
  'Area/건강/달리기.md': '# 달리기\n',
  'Resource/읽고 싶은 책.md': '# 읽고 싶은 책\n',
  'Archive/Journal/2026/11/2026-11-04.md': journal,
  'Inbox.md': '- [ ] 우산 고치기\n',
};

installPackages({ forTests: true });
if (!prepareTestBrowser() || !buildApplication()) process.exit(1);
const home = mkdtempSync(join(tmpdir(), 'vesk-picture-'));
const folder = join(home, '등대섬 작업실');
for (const [path, text] of Object.entries(files)) {
  mkdirSync(dirname(join(folder, path)), { recursive: true });
  writeFileSync(join(folder, path), text);
}
const env = {
  ...process.env,
  CI: 'true',
  PORT: '0',
  VESK_HOME: join(home, 'vesk'),
  VESK_FOLDER: folder,
};
const shell = spawn(process.execPath, [join(root, 'build/hosts/desktop.js')], {
  env,
  stdio: ['ignore', 'pipe', 'inherit'],
});
const browser = await chromium.launch({ executablePath: findBrowser() });
try {
  const [address] = await once(shell.stdout, 'data');
  const page = await browser.newPage({ viewport: { width: 1440, height: 900 }, locale: 'ko' });
  await page.clock.setFixedTime(new Date(2026, 10, 4, 16, 36));
  await page.goto(String(address).trim());
  await page.getByRole('button', { name: '폴더 열기' }).click();
  const tree = page.getByRole('tree', { name: '폴더' });
  for (const name of ['Project', '등대섬', '전투', '안개 파수꾼']) {
    await tree.getByText(name, { exact: true }).first().click();
  }
  await page.getByRole('tab', { name: '오늘' }).click();
  await page.locator('.cm-content svg').first().waitFor();
  await page.waitForTimeout(1_000);
  await page.screenshot({ path: join(root, 'workspace.jpg'), quality: 85 });
} finally {
  await browser.close();
  shell.kill();
  await once(shell, 'exit');
  rmSync(home, { recursive: true });
}
