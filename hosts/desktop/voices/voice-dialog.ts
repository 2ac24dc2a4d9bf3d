import { openDialog, type SystemDialogs } from '../system-dialog';

const title = '목소리 파일';

/** Each prints a line for each chosen file. */
const dialogs: SystemDialogs = {
  linux: [
    [
      ...['zenity', '--file-selection', '--multiple', '--separator=\n', `--title=${title}`],
      `--file-filter=${title} | *.aivmx`,
    ],
    [
      ...['kdialog', '--title', title, '--multiple', '--separate-output'],
      ...['--getopenfilename', '.', '*.aivmx'],
    ],
  ],
  darwin: [
    [
      ...['osascript', '-e', 'set chosen to ""'],
      ...[
        '-e',
        `repeat with each in (choose file with prompt "${title}" multiple selections allowed true)`,
      ],
      ...['-e', 'set chosen to chosen & POSIX path of each & linefeed', '-e', 'end repeat'],
      ...['-e', 'chosen'],
    ],
  ],
  win32: [
    [
      'powershell',
      '-NoProfile',
      '-STA',
      '-Command',
      `[Console]::OutputEncoding = [Text.Encoding]::UTF8
       Add-Type -AssemblyName System.Windows.Forms
       $dialog = New-Object System.Windows.Forms.OpenFileDialog
       $dialog.Title = '${title}'
       $dialog.Filter = '${title}|*.aivmx'
       $dialog.Multiselect = $true
       if ($dialog.ShowDialog() -eq 'OK') { $dialog.FileNames }`,
    ],
  ],
};

/** Lets the user choose voices to add. None when they close the dialog. */
export async function askForVoices(): Promise<readonly string[]> {
  const answer = await openDialog(dialogs);
  if (answer === null) throw new Error('파일을 고르는 창을 열 수 없어요.');
  return answer.split(/\r?\n/).filter((file) => file !== '');
}
