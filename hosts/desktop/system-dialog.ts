import { execFile } from 'node:child_process';

/** Programs that open a dialog and print what was chosen, by system, in the order in which they are tried. */
export type SystemDialogs = Readonly<
  Partial<Record<NodeJS.Platform, readonly (readonly string[])[]>>
>;

/** What the first program prints that is installed: "" when the user closes the dialog. Null where there is none. */
export async function openDialog(dialogs: SystemDialogs): Promise<string | null> {
  for (const [program = '', ...options] of dialogs[process.platform] ?? []) {
    const answer = await run(program, options);
    if (answer !== null) return answer;
  }
  return null;
}

const run = (program: string, options: readonly string[]): Promise<string | null> =>
  new Promise((resolve) => {
    execFile(program, options, { encoding: 'utf8' }, (error, output) =>
      resolve(error?.code === 'ENOENT' ? null : output),
    );
  });
