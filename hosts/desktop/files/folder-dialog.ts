import { homedir } from 'node:os';

import { openDialog, type SystemDialogs } from '../system-dialog';

const title = '볼트로 쓸 폴더';

/** Each prints the chosen place. */
const dialogs: SystemDialogs = {
  linux: [
    ['zenity', '--file-selection', '--directory', `--title=${title}`, `--filename=${homedir()}/`],
    ['kdialog', '--title', title, '--getexistingdirectory', homedir()],
  ],
  darwin: [['osascript', '-e', `POSIX path of (choose folder with prompt "${title}")`]],
  win32: [
    [
      'powershell',
      '-NoProfile',
      '-STA',
      '-Command',
      `[Console]::OutputEncoding = [Text.Encoding]::UTF8
       Add-Type -AssemblyName System.Windows.Forms
       $dialog = New-Object System.Windows.Forms.FolderBrowserDialog
       $dialog.Description = '${title}'
       if ($dialog.ShowDialog() -eq 'OK') { $dialog.SelectedPath }`,
    ],
  ],
};

/** Lets the user choose a folder. Null when they close the dialog. */
export async function askForFolder(): Promise<string | null> {
  const answer = await openDialog(dialogs);
  if (answer !== null) return answer.replace(/\r?\n$/, '') || null;
  throw new Error(
    '폴더를 고르는 창을 열 수 없습니다. VESK_FOLDER에 폴더 경로를 적고 Vesk를 다시 켜 주세요.',
  );
}
