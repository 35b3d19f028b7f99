import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { OwnMail } from '#contract/main/login.ts';
import { settings } from '../settings.ts';

const outbox = join(settings.profileFolder, 'service', 'outbox');

/** The newest mail of this subject to this address. The application's own service has no mail server, and writes mails down instead. */
export async function findOwnMail(to: string, subject: string): Promise<OwnMail | undefined> {
  if (settings.serviceUrl) return undefined;
  // Their names begin with the date.
  const names = (await readdir(outbox).catch(() => [])).sort().reverse();
  for (const name of names) {
    const path = join(outbox, name);
    const [, headers = '', text = ''] = /^(.*?)\n\n(.*)$/s.exec(await readFile(path, 'utf8')) ?? [];
    const has = (line: string) => headers.toLowerCase().split('\n').includes(line.toLowerCase());
    if (has(`To: ${to}`) && has(`Subject: ${subject}`)) return { path, text };
  }
  return undefined;
}
