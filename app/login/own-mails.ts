import { readdir, readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { OwnMail } from '#contract/main/login.ts';
import { teamService } from '../ServiceChoice.ts';
import { settings } from '../settings.ts';

/**
 * The newest mail to this address whose subject ends so, or the next older than the one at the path `before`. A service on this machine has no mail server, and writes mails down instead: into
 * files that only the person can read who runs it.
 */
export async function findOwnMail(to: string, subject: string, before = ''): Promise<OwnMail | undefined> {
  const outbox = await findOutbox();
  // Their names begin with the date.
  const names = (await readdir(outbox).catch(() => [])).sort().reverse();
  for (const name of names) {
    if (before && name >= basename(before)) continue;
    const path = join(outbox, name);
    const mail = await readFile(path, 'utf8').catch(() => '');
    const [, headers = '', text = ''] = /^(.*?)\n\n(.*)$/s.exec(mail) ?? [];
    const value = (header: string) => new RegExp(`^${header}: (.*)$`, 'im').exec(headers)?.[1]?.toLowerCase();
    if (value('To') === to.toLowerCase() && value('Subject')?.endsWith(subject.toLowerCase())) return { path, text };
  }
  return undefined;
}

async function findOutbox(): Promise<string> {
  if (!teamService) return join(settings.profileFolder, 'service', 'outbox');
  if (new URL(teamService).hostname !== 'localhost') return '';
  const answer = await fetch(new URL('outbox', teamService)).catch(() => undefined);
  return answer?.ok ? answer.text() : '';
}
