import { QZ_ProjectManager } from '#common/managers.ts';
import { tellProblem } from '#common/problems.ts';
import { QZ_Project } from '#common/records/QZ_Project.ts';
import { shell } from '#common/shell.ts';
import { notice } from '#common/widgets/notice.ts';
import { isDesignItem, openDesignItem } from '#subjects/designs/open-item.ts';
import { openApp } from '#subjects/workspaces/open-app.ts';
import type { ProjectEntry } from '#subjects/workspaces/QZ_WorkspaceDesktop.ts';

export type OutsideEntry = ProjectEntry & Partial<Pick<QZ_Project, 'title'>>;

/** A design file opens in its preview, a project of a companion application in the user's browser with a one-time key. */
export async function openOutsideEntry(entry: OutsideEntry): Promise<void> {
  const { projectType, title } = entry;
  if (isDesignItem(Object.assign(new QZ_Project(), entry))) {
    // A row does not keep all that a preview shows.
    const whole = await QZ_ProjectManager.getProjectInfoData(entry.company ?? '', entry.id).catch(tellProblem);
    return whole ? openDesignItem(new QZ_Project().cast(whole)) : undefined;
  }
  if (projectType === 'powerup') return openPowerup(entry);
  if (projectType !== 'app') return notice(`“${title}” cannot be opened in this version.`);
  await openApp(Object.assign(new QZ_Project(), entry)).catch(tellProblem);
}

/** The application that drew it is no more; the user can have a board made of it. */
export async function openSiteMap({ id, company = '' }: OutsideEntry): Promise<void> {
  const { sidebarController: sidebar } = qz_main;
  try {
    const project = new QZ_Project().cast(await QZ_ProjectManager.getProjectInfoData(company, id));
    const { confirmSitemapConvert } = await import('#subjects/workspaces/create/site-maps.ts');
    if (sidebar) await confirmSitemapConvert(project, () => sidebar.creator());
  } catch (error) {
    tellProblem(error);
  }
}

/** Opens a power-up beside the project that it was pinned from. */
async function openPowerup({ id: referenceId, category = '', company = '' }: OutsideEntry): Promise<void> {
  const holder = await QZ_ProjectManager.getProjectInfoData(company, category).catch(tellProblem);
  if (!holder) return;
  const isOfHolder = ({ page }: { page: string }) => new URLSearchParams(page.split('?')[1]).get('project') === holder.id;
  const open = (await shell.listWindows()).find(isOfHolder);
  if (open) await shell.sendToWindow(open.id, 'powerup-window-data', { referenceId });
  await qz_main.derezBarController?.openInNewWindow(holder, '', { powerupRefId: referenceId });
}
