import { QZ_Global } from '#common/QZ_Global.ts';
import { shell } from '#common/shell.ts';
import type { ServiceAbout } from '#contract/service-about.ts';

/** Asks the service about itself; undefined when it does not answer. */
export async function askAboutService(): Promise<ServiceAbout | undefined> {
  const answer = await fetch(`${QZ_Global.serverURL()}about`).catch(() => undefined);
  return answer?.ok ? answer.json() : undefined;
}

/** The message for a user for whom the service has written a mail: `sent` only where it arrives. */
export async function wordsOfMail(sent: string, to: string, subject: string): Promise<string> {
  const about = await askAboutService();
  if (about?.mail === 'delayed') return 'The mail server does not answer now. The mail goes as soon as it does.';
  if (about?.mail !== 'kept') return sent;
  const own = await shell.findOwnMail(to, subject);
  return own
    ? `No mail leaves this computer: it lies in ${own.path}`
    : 'Your service sends no mail: whoever runs it finds it in the outbox there.';
}
