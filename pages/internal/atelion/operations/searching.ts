import { QZ_AtelionManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_Project } from '#common/records/QZ_Project.ts';
import { notice } from '#common/widgets/notice.ts';
import { type MemberLink, readMemberLink } from '#contract/member-links.ts';
import { tellNoSpace, withItem } from '#subjects/workspaces/with-item.ts';
import type { AtelionController } from '../AtelionController.ts';

let timer = 0;

/** Searching in all workspaces at once. */
export const searchingOperations = {
  /** Shows what has this text in its title or name, once the user pauses in typing; an empty text ends the search. A pasted link is followed. */
  searchEverything(text: string): void {
    // An input method tells of the same text once more when it ends.
    if (text === this.globalSearchText) return;
    clearTimeout(timer);
    const link = text.length > this.globalSearchText.length + 1 && readMemberLink(text);
    if (link) {
      this.main.redraw();
      return void this.openLink(link);
    }
    this.globalSearchText = text;
    this.globalSearchProjectCollection = null;
    this.foundPages = [];
    this.main.redraw();
    if (text.trim()) timer = window.setTimeout(() => this.findProjects(text), 150);
  },

  async openLink({ kind, id, hash }: MemberLink): Promise<void> {
    if (kind === 'board')
      return withItem(
        id,
        (project) => this.projectController.openProject(project, hash),
        () => notice('This board is no longer there, or not shared with you.'),
      );
    // The workspace may have been shared a moment ago.
    const isListed = this.getAtelion(id) ? true : await this.main.dashboardController.fetchDashboardData();
    if (this.getAtelion(id)) await this.openAtelionHandler(id);
    else tellNoSpace(isListed);
  },

  async findProjects(text: string): Promise<void> {
    const [user, search] = [QZ_UserSession.getUser(), text.trim()];
    const [answer, pages] = await Promise.all([
      QZ_AtelionManager.searchAtelionProjects(user, search, qz_main.INTEGRATION ?? false, false).catch(() => undefined),
      // Another service may not know how to look for these.
      QZ_AtelionManager.searchPages(user, search).catch(() => []),
    ]);
    // The user has typed on in the meantime.
    if (text !== this.globalSearchText) return;
    this.hasSearchFailed = !answer;
    this.globalSearchProjectCollection = (answer ?? []).map((project) => new QZ_Project().cast(project));
    this.foundPages = pages.map((page) => ({ ...page, project: new QZ_Project().cast(page.project) }));
    this.main.redraw();
  },
} satisfies ThisType<AtelionController>;
