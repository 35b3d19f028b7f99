import { onShared, shared, shell } from '#common/shell.ts';
import { type MemberLink, readMemberLink } from '#contract/member-links.ts';

/** Goes where a link leads that the system has opened the application for, now and later. */
export function followLaunchLinks(open: (link: MemberLink) => Promise<unknown>, lifetime: AbortSignal): void {
  const follow = async () => {
    const link = readMemberLink(shared.launchLink.address);
    if (!link) return;
    await shell.forgetLaunchLink();
    await open(link);
  };
  onShared('launchLink', () => void follow(), lifetime);
  void follow();
}
