/** The providers that can vouch for a user; "sso" is that of the user's own team. */
export const providerNames = { google: 'Google', microsoft: 'Microsoft', apple: 'Apple', sso: 'SSO' };
export type ProviderName = keyof typeof providerNames;

/** How Quazel is registered with an OpenID provider. */
export interface ProviderSettings {
  issuer: string;
  clientId: string;
  /** Some providers ask installed applications for one, though these cannot keep it. */
  clientSecret?: string;
  /** An address of the user's own machine; without a port any free one is taken. */
  redirect: string;
  scope: string;
}

/** One sign-in that the service has begun: the provider's token must hold `nonce`, and only who has `ticket` can hand it in. */
export interface ProviderAttempt extends ProviderSettings {
  nonce: string;
  ticket: string;
}

/** What a provider gives for a sign-in: its signed word on who it was, and with what it can be asked for more about them. */
export interface ProviderTokens {
  token: string;
  access?: string | undefined;
}

/** The single sign-on of a team; its texts are empty while it has none. */
export interface SSOSettings {
  issuer: string;
  clientId: string;
  /** The token itself is shown once, when it is made. */
  hasSCIMToken: boolean;
  /** The TXT record by which a domain lets the team add its addresses. */
  domainRecord: string;
}

export interface ConnectedApp {
  name: string;
  /** What it may do. */
  description: string;
  createDate: Date;
}

export const defaultRedirect = 'http://127.0.0.1/callback';

export const isOnThisMachine = ({ hostname }: URL): boolean => ['localhost', '127.0.0.1'].includes(hostname);

/** Keys and tokens travel in the clear only within this machine. */
export function isSecureAddress(address: string): boolean {
  if (!URL.canParse(address)) return false;
  const url = new URL(address);
  return url.protocol === 'https:' || (url.protocol === 'http:' && isOnThisMachine(url));
}
