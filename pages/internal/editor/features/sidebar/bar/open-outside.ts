/*
 * Opens entries outside the editor, by their type. A design item is loaded whole and goes to its
 * preview, the two browser types go to the system browser once a key has been minted, and others
 * get only a notice.
 */
import { QZ_ProjectManager } from '../../../../common/managers.ts';
import { tellProblem } from '../../../../common/problems.ts';
import { QZ_Global } from '../../../../common/QZ_Global.ts';
import { QZ_Project } from '../../../../common/records/QZ_Project.ts';
import { shell } from '../../../../common/shell.ts';
import { notice } from '../../../../common/widgets/notice.ts';
import { mintKey } from '../../../../subjects/account/window-key.ts';
import { isDesignItem, openDesignItem } from '../../../../subjects/designs/open-item.ts';
import type { ProjectEntry } from '../../../../subjects/workspaces/QZ_WorkspaceDesktop.ts';

export type OutsideEntry = ProjectEntry & Partial<Pick<QZ_Project, 'title' | 'permissionType' | 'readonly' | 'powerupId'>>;

/** A design file opens in its preview. A project of a companion application, or a power-up of its own, opens in the user's browser with a one-time key. */
export async function openOutside(entry: OutsideEntry): Promise<void> {
  const { projectType, title } = entry;
  if (isDesignItem(Object.assign(new QZ_Project(), entry))) {
    // A row does not keep all that a preview shows.
    const whole = await QZ_ProjectManager.getProjectInfoData(entry.company ?? '', entry.id).catch(tellProblem);
    return whole ? openDesignItem(new QZ_Project().cast(whole)) : undefined;
  }
  if (projectType !== 'app' && projectType !== 'powerupproject') return notice(`“${title}” cannot be opened in this version.`);
  // A failed mint becomes an empty key; then nothing opens and PUBLICID keeps its value.
  const key = await mintKey().catch(() => '');
  if (!key) return;
  qz_main.PUBLICID = key;
  await shell.openInSystemBrowser(projectType === 'app' ? Object.assign(new QZ_Project(), entry).appURL : powerupAddress(entry, key));
}

function powerupAddress(
  { id, category = '', permissionType = '', readonly, powerupId = '', company = '', spaceId }: OutsideEntry,
  publicid: string,
) {
  // The project is named by category, while the entry's own id goes into powerupRefId: id "p7"
  // with category "b2" gives projectid=b2 and powerupRefId=p7. Without readonly the spread adds
  // nothing, so that parameter is absent rather than "false".
  const query = new URLSearchParams({
    ...{ editor: 'off', publicid, projectid: category, perm: permissionType, ...(readonly && { readonly: 'true' }) },
    ...{ isPowerupOpen: 'true', powerupRefId: id, pinpowerupid: powerupId, spaceid: spaceId ?? '', spaceclientid: company },
  });
  return `${QZ_Global.serverURL()}powerupaccess/standalonepowerupviewer.jsp?${query}`;
}
