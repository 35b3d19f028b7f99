import { execFile } from 'node:child_process';
import type { SaveDialog } from '../../contract/main/dialogs.ts';

/** The desktop's own save dialog; undefined when this machine has no zenity, and no path when the user cancelled or `lifetime` ended. */
export function askWithZenity(
  { title, message, defaultPath, filters = [] }: SaveDialog,
  lifetime: AbortSignal,
): Promise<{ path?: string } | undefined> {
  const options = ['--file-selection', '--save', '--confirm-overwrite', `--title=${title ?? message ?? 'Save'}`];
  if (defaultPath) options.push(`--filename=${defaultPath}`);
  for (const { name, extensions } of filters) options.push(`--file-filter=${name} | ${extensions.map((end) => `*.${end}`).join(' ')}`);
  return new Promise((resolve) => {
    execFile('zenity', options, { signal: lifetime }, (error, output) => {
      if (!error) resolve({ path: output.replace(/\n$/, '') });
      else resolve(error.code === 1 || lifetime.aborted ? {} : undefined);
    });
  });
}
