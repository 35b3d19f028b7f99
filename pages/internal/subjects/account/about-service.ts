import { QZ_AccountManager } from '#common/managers.ts';
import { QZ_Global } from '#common/QZ_Global.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { shell } from '#common/shell.ts';
import { type MailFate, wordsOfRefusal } from '#contract/mails.ts';
import type { ServiceAbout } from '#contract/service-about.ts';

/** Asks the service about itself; undefined when it does not answer. */
export async function askAboutService(): Promise<ServiceAbout | undefined> {
  const answer = await fetch(`${QZ_Global.serverURL()}about`).catch(() => undefined);
  return answer?.ok ? answer.json() : undefined;
}

/**
 * The message for a user for whom the service has written mails to these addresses: `sent` only where all arrive. Of a single mail the caller may
 * have heard already what becomes of it.
 */
export async function wordsOfMail(sent: string, to: string | string[], subject: string, heard?: MailFate): Promise<string> {
  const addresses = [to].flat();
  const fates = heard ? [heard] : await askForFates(addresses);
  const refused = addresses.filter((_, index) => fates[index]?.state === 'refused');
  const { reply } = fates.find(({ state }) => state === 'refused') ?? {};
  if (refused.length > 0) return wordsOfRefusal(refused, reply);
  if (fates.some(({ state }) => state === 'delayed')) return 'The mail server does not take mails now. Yours goes as soon as it does.';
  if (fates[0]?.state !== 'kept') return sent;
  const own = await shell.findOwnMail(addresses[0] ?? '', subject);
  return own
    ? `No mail leaves this computer: it lies in ${own.path}`
    : 'Your service sends no mail: whoever runs it finds it in the outbox there.';
}

/** Of each mail, where the service tells; before somebody signs in, and of an older service, one learns what becomes of mails in general. */
async function askForFates(addresses: string[]): Promise<MailFate[]> {
  const known = QZ_UserSession.isSignedIn()
    ? await QZ_AccountManager.listMailFates(QZ_UserSession.getUser(), addresses).catch(() => undefined)
    : undefined;
  if (known) return known;
  const about = await askAboutService();
  return about ? [{ state: about.mail }] : [];
}
