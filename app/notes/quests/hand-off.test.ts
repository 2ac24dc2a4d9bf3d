import { expect, test } from 'vitest';

import { placeQuests } from '~/grammar/projects';
import { parseQuests } from '~/grammar/quest-lines';

import { absoluteVaultPath, handOffText } from './hand-off';

test.each([
  ['/home/나/볼트/', '/home/나/볼트/Area/일.md'],
  ['C:\\볼트\\', 'C:\\볼트\\Area\\일.md'],
  ['C:\\나/볼트', 'C:\\나/볼트/Area/일.md'],
])('below %s lies %s', (folder, file) => {
  expect(absoluteVaultPath(folder, 'Area/일.md')).toBe(file);
});

test('who takes a quest over learns where its lines stand', () => {
  const path = 'Area/일.md';
  const [quest, part] = placeQuests(
    parseQuests('글\n- [ ] 하나 @유나\n  - [ ] 둘'),
    path,
    [],
    new Date(),
  );
  if (!quest || !part) throw new Error('The scroll has two quests.');
  const block = '```\n- [ ] 하나 @유나\n  - [ ] 둘\n```\n';
  const inFolder = handOffText(quest, [part.raw], '/볼트');
  expect(inFolder).toContain(`할 일: 하나\n\n퀘스트 줄 — /볼트/Area/일.md 의 2번째 줄:\n${block}`);
  expect(inFolder).toContain('`[x]` 로 바꿔 주세요');
  const elsewhere = handOffText(quest, [part.raw], null);
  expect(elsewhere).toContain(`퀘스트 줄 — Vesk 볼트의 Area/일.md:\n${block}`);
  expect(elsewhere).not.toContain('`[x]`');
});
