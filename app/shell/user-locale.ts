import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

/** The language and country whose formats this user has chosen, as `de-CH`; empty where the system names none. */
export async function findUserLocale(): Promise<string> {
  // There `Intl` goes by the chosen formats; elsewhere by the language of messages.
  if (process.platform === 'win32') return Intl.DateTimeFormat().resolvedOptions().locale;
  if (process.platform !== 'darwin') return readLocales(process.env);
  const asked = promisify(execFile)('defaults', ['read', '-g', 'AppleLocale']);
  return readLocale((await asked.catch(() => ({ stdout: '' }))).stdout);
}

/** What Linux names in the environment. A desktop that has formats of their own sets all but `LANG` to them. */
export const readLocales = ({ LC_ALL, LC_NUMERIC, LC_TIME, LANG }: NodeJS.ProcessEnv): string =>
  [LC_ALL, LC_NUMERIC, LC_TIME, LANG].map((name = '') => readLocale(name)).find(Boolean) ?? '';

/** Reads `de_CH.UTF-8`, and `en_US@rg=dezzzz`, as macOS calls English with the formats of Germany. */
export function readLocale(name: string): string {
  const [, tag = '', region] = /^([\w-]+)(?:.*\brg=([a-z]{2})zzzz)?/s.exec(name.trim()) ?? [];
  if (/^(C|POSIX)?$/.test(tag)) return '';
  try {
    return new Intl.Locale(tag.replaceAll('_', '-'), region ? { region } : {}).toString();
  } catch {
    return '';
  }
}
