import { QZ_Global } from '#common/QZ_Global.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { webAddress } from '#common/utils/addresses.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { type MemberLink, readMemberLink } from '#contract/member-links.ts';

/** A stored address may come from anybody: only one of the web is opened, and the user sees it first. Another project opens at once. */
export function openAddress(stored: string): void {
  const address = webAddress(stored);
  const project = linkedProject(address ?? '');
  if (project) void openProject(project);
  else if (address) void qz_main.openURL?.(address, true);
  else display_ActionIndicator('Only http and https addresses can be opened');
}

/** The project that such a link of members leads to, in a window that can go there. */
export function linkedProject(address: string): MemberLink | undefined {
  const isOfService = address.startsWith(`${QZ_Global.getAppDomain()}/`) && QZ_UserSession.isSignedIn() && !qz_main.OFFLINE;
  const link = isOfService && qz_main.editorController?.hasFeature('derezBarController') ? readMemberLink(address) : undefined;
  return link?.kind === 'board' ? link : undefined;
}

const openProject = async (project: MemberLink) => (await qz_main.editorController?.use('derezBarController'))?.openLink(project);
