import { readdir, readFile } from 'node:fs/promises';

/** The programs that an application with this profile has started and that still run, by their process ids. */
export async function processesOf(profileFolder: string): Promise<{ browser?: number; service?: number }> {
  const found: { browser?: number; service?: number } = {};
  for (const id of await readdir('/proc')) {
    const read = (file: string) => readFile(`/proc/${id}/${file}`, 'utf8').catch(() => '');
    // Chromium may write its own command anew, with spaces.
    const command = (await read('cmdline')).replaceAll('\0', ' ');
    if (command.includes(`--user-data-dir=${profileFolder}/browser `) && !command.includes('--type=')) found.browser = Number(id);
    if (command.includes('service.js') && (await read('environ')).includes(`QZ_DATA=${profileFolder}/`)) found.service = Number(id);
  }
  return found;
}
