import { describe, expect, it } from 'vitest';

import {
  archivePath,
  isArchivedPath,
  journalDate,
  journalPath,
  journalPathOfDay,
  legacyPath,
  unarchivePath,
} from './places';

const journal = 'Archive/Journal/2025/10/2025-10-08.md';

describe('journals', () => {
  it('lie in a folder for their month', () => {
    expect(journalPath(new Date(2025, 9, 8, 23))).toBe(journal);
    expect(journalPathOfDay('2025-10-08')).toBe(journal);
    expect(journalDate(journal)).toEqual(new Date(2025, 9, 8));
  });

  it.each([
    'Archive/Journal/2025/11/2025-10-08.md',
    'Archive/Journal/2024/10/2025-10-08.md',
    'Archive/Journal/2025/10/2025-10-08 보관.md',
    'Journal/2025/10/2025-10-08.md',
  ])('%j is none', (path) => {
    expect(journalDate(path)).toBeNull();
  });
});

it.each([
  [journal, 'Archive/Journal/2025/10/2025-10-08 보관.md'],
  ['Project/A/A.md', 'Archive/Project/A/A.md'],
  ['Inbox.md', 'Archive/Inbox.md'],
])('what is put away from %j goes to %j and finds back', (path, archived) => {
  expect(isArchivedPath(path)).toBe(false);
  expect(archivePath(path)).toBe(archived);
  expect(isArchivedPath(archived)).toBe(true);
  expect(unarchivePath(archived)).toBe(path);
});

it.each([
  ['다이어리/2020/a.md', 'Archive/Journal/2020/a.md'],
  ['Journal', 'Archive/Journal'],
  ['Projects/A/A.md', 'Project/A/A.md'],
  ['Archive/Areas/a.md', 'Archive/Area/a.md'],
  ['Projects.md', 'Projects.md'],
  ['Notes/Projects/a.md', 'Notes/Projects/a.md'],
])('legacyPath(%j) is %j', (path, current) => {
  expect(legacyPath(path)).toBe(current);
});
