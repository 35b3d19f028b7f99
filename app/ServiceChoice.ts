import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { type ServiceAbout, whyVersionsDiffer } from '#contract/service-about.ts';
import { replaceFile } from './files/replace-file.ts';
import { settings } from './settings.ts';

const file = join(settings.profileFolder, 'team.json');

/** The service of the user's team, with a slash at the end; empty while the application works with its own. */
export let teamService = '';

/** Which service the application works with: that of a setting, the one whose address the user has given, or its own. */
export class ServiceChoice {
  constructor(
    /** Starts the application's own, or tells the windows of it again. */
    private readonly startOwn: () => Promise<void>,
    private readonly share: (url: string) => void,
  ) {}

  /** Finds the service when the application starts. */
  async find(): Promise<void> {
    teamService = settings.serviceUrl ? readServiceUrl(settings.serviceUrl) : await recall();
    if (teamService) this.share(teamService);
    else if (!settings.isStoreBuild) await this.startOwn();
  }

  /** Answers what is wrong with the address. */
  async use(address: string): Promise<string> {
    if (settings.serviceUrl) return `This Quazel was started for ${settings.serviceUrl}.`;
    const url = address.trim() && readTeamAddress(address.trim());
    if (url === undefined) return 'This is no address. It looks like boards.example';
    if (url && !(await askAbout(url))) return `There is no Quazel service at ${new URL(url).host}, or it does not answer.`;
    await replaceFile(file, (newFile) => writeFile(newFile, JSON.stringify({ url }), { mode: 0o600 }));
    teamService = url;
    if (url) this.share(url);
    else await this.startOwn();
    return '';
  }

  /** What the user should know, if the two do not fit. */
  async compareVersions(version: string): Promise<string> {
    const about = teamService ? await askAbout(teamService) : undefined;
    return about?.version && version ? whyVersionsDiffer(version, about.version) : '';
  }
}

/**
 * The address of a team's service. It is an encrypted one unless it says otherwise, and a whole link, as of an invitation, names its
 * service too.
 */
function readTeamAddress(text: string): string | undefined {
  if (!text) return undefined;
  const whole = /^[a-z]+:\/\//i.test(text) ? text : `https://${text}`;
  const address = URL.parse(whole);
  // Passwords go there.
  const isSafe = address?.protocol === 'https:' || (address?.protocol === 'http:' && address.hostname === 'localhost');
  return isSafe ? `${address.origin}/` : undefined;
}

async function askAbout(url: string): Promise<ServiceAbout | undefined> {
  try {
    const about = await (await fetch(`${url}about`, { signal: AbortSignal.timeout(8000) })).json();
    return about.product === 'Quazel' ? about : undefined;
  } catch {
    return undefined;
  }
}

async function recall(): Promise<string> {
  const text = await readFile(file, 'utf8').catch(() => '{}');
  try {
    return readTeamAddress(String(JSON.parse(text).url ?? '')) ?? '';
  } catch {
    return '';
  }
}

/** Ends with a slash, as pages expect it. */
function readServiceUrl(text: string): string {
  if (!URL.canParse(text) || !/^https?:/.test(text)) throw new Error(`QZ_SERVICE_URL is not the address of a service: ${text}`);
  return new URL(text).href.replace(/\/?$/, '/');
}
