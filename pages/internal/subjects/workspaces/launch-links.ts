import { QZ_Global } from '#common/QZ_Global.ts';
import { onShared, shared, shell } from '#common/shell.ts';
import { confirm } from '#common/widgets/questions.ts';
import { type MemberLink, readMemberLink } from '#contract/member-links.ts';

/**
 * Follows the links for which the system has opened the application, now and later. One of another team waits until the user has signed in
 * there.
 */
export function followLaunchLinks(
  open: (link: MemberLink) => Promise<unknown>,
  logOut: () => Promise<unknown>,
  lifetime: AbortSignal,
): void {
  const follow = async () => {
    const link = readMemberLink(shared.launchLink.address);
    if (!link) return;
    const service = wantedService();
    if (service && (await askToLeaveFor(service))) return void (await logOut());
    await shell.forgetLaunchLink();
    if (!service) await open(link);
  };
  onShared('launchLink', () => void follow(), lifetime);
  void follow();
}

/** The team's service that such a link brings along, where the application works with another. */
export function wantedService(): string | undefined {
  const service = readMemberLink(shared.launchLink.address)?.service;
  return service === QZ_Global.getAppDomain() ? undefined : service;
}

function askToLeaveFor(service: string): Promise<boolean> {
  const { host } = new URL(service);
  const detail = `You are signed in elsewhere. Log out, and sign in at ${host} with the address that was invited. What you have here stays.`;
  return confirm(`This link opens at ${host}`, { detail, action: 'Log out' });
}
