import { expect, test } from './set-up/journey';
import { editor, openVault } from './set-up/workspace';

/** A day of the week that the calendar opens with, counted from Sunday. */
function dayOfThisWeek(weekday: number): Date {
  const now = new Date();
  return new Date(now.getFullYear(), now.getMonth(), now.getDate() - now.getDay() + weekday);
}

const monthAndDay = (date: Date): string => `${date.getMonth() + 1}-${date.getDate()}`;

test('a plan is dragged to the next morning, and its scroll says so', async ({ page, vesk }) => {
  const [monday, tuesday] = [dayOfThisWeek(1), dayOfThisWeek(2)];
  const folder = vesk.makeFolder('일정');
  await folder.write(
    '일.md',
    `글\n- 회의 %${monday.getFullYear()}-${monthAndDay(monday)} 14:00-15:30 #일\n`,
  );
  await openVault(page, vesk, folder);
  await page.getByRole('button', { name: '캘린더', exact: true }).click();

  const calendar = page.getByRole('tabpanel', { name: '캘린더' });
  const plan = calendar.getByTitle('회의 — 일.md');
  const from = await plan.boundingBox();
  const to = await calendar
    .getByRole('group', { name: `${tuesday.getMonth() + 1}월 ${tuesday.getDate()}일` })
    .last()
    .boundingBox();
  if (!from || !to) throw new Error('The calendar shows no hours.');
  const hold = 4;
  await page.mouse.move(from.x + 20, from.y + hold);
  await page.mouse.down();
  const sevenPastTen = (to.height * (10 * 60 + 7)) / (24 * 60);
  await page.mouse.move(to.x + 20, to.y + sevenPastTen + hold, { steps: 5 });
  await expect(calendar.getByText('10:00 – 11:30')).toBeVisible();
  await page.mouse.up();

  // The year is written only where it is another one.
  const line = new RegExp(`^글\n- 회의 %(\\d{4}-)?${monthAndDay(tuesday)} 10:00-11:30 #일\n$`);
  await expect.poll(() => folder.read('일.md')).toMatch(line);
  await expect(plan).toContainText('10:00 – 11:30');
  await expect(page.getByRole('tab', { name: '일', exact: true })).toHaveCount(0);
});

test('a plan opened with a double click stays as it is when the user writes on', async ({
  page,
  vesk,
}) => {
  const day = monthAndDay(new Date());
  const folder = vesk.makeFolder('일정');
  // Wherever the second press falls, there are words.
  const words = '여기는 온통 글자라서 어디를 눌러도 낱말이 있다 '.repeat(8);
  const text = `- 회의 %${day} 14:00\n${`${words}\n`.repeat(40)}`;
  await folder.write('일.md', text);
  await openVault(page, vesk, folder);
  await page.getByRole('button', { name: '캘린더', exact: true }).click();
  const name = await page.getByRole('button', { name: /^회의/ }).boundingBox();
  if (!name) throw new Error('The calendar shows no plan.');
  await page.mouse.click(name.x + 8, name.y + 8);
  await expect(editor(page)).toBeFocused();
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
  await page.keyboard.type('글');
  await expect.poll(async () => (await folder.read('일.md'))?.length).toBe(text.length + 1);
});
