import type { MailFate } from './mails.ts';

/** What a service says of itself at `about`, to whoever asks. */
export interface ServiceAbout {
  product: 'Quazel';
  version: string;
  /** Whether anybody can try to make an account; elsewhere people are invited. */
  takesNewcomers: boolean;
  /** What becomes of the mails that it writes now. */
  mail: Exclude<MailFate['state'], 'refused'>;
}

/** A service serves older applications of its own main version; what a newer one asks for it may not have. Empty when the two fit. */
export function whyVersionsDiffer(application: string, service: string): string {
  const [own = 0, ownMinor = 0] = application.split('.').map(Number);
  const [its = 0, itsMinor = 0] = service.split('.').map(Number);
  const versions = `Yours is version ${application}, and that of your team ${service}.`;
  if (own < its) return `This Quazel is too old for your team's service. ${versions} Update yours: until then something may not work.`;
  if (own > its || ownMinor > itsMinor)
    return `Your team's service is older than this Quazel. ${versions} Whoever runs it can update it: until then something may not work.`;
  return '';
}
