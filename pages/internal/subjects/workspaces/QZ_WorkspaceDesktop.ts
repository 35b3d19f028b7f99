import { QZ_DerezManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { writeStoredText } from '#common/utils/storage.ts';
import type { LandingRecord } from '#contract/records/LandingRecord.ts';
import { mintKey } from '../account/window-key.ts';
import { boardPage, wireframingPage } from '../editor-pages.ts';
import type { Start } from './create/starts.ts';
import { rememberLayout } from './layout.ts';

const LANDING_TIMEOUT = 8000;

/** The data that it takes to open a project. The role is never part of it: the service says that. */
export interface ProjectEntry {
  readonly id: string;
  readonly projectType?: string;
  readonly drawingType?: string;
  /** The project that holds the page, if the entry is a pinned one. */
  readonly category?: string;
  readonly company?: string;
  readonly spaceId?: string | null;
}

export interface NewProjectChoice {
  readonly spaceid: string | null;
  readonly company?: string;
  readonly title?: string;
  readonly icon?: string;
}

/** The addresses at which the workspace window shows a project, for the dashboard and for the editors. */
export const QZ_WorkspaceDesktop = {
  /** The fields of a board that opens with the starter. */
  starterFields: { newproject: 'true', startwith: 'starter' },

  /** The address of a project, with a one-time key: a new one unless `key` is given. Rejects when the service gives none. */
  async addressOf(entry: ProjectEntry, fields: Record<string, string> = {}, key?: string | null): Promise<string> {
    const isPinned = entry.projectType === 'pinpage';
    const project = isPinned ? (entry.category ?? '') : entry.id;
    const query = new URLSearchParams({ project, company: entry.company ?? '', space: entry.spaceId || 'default', ...fields });
    const page = isPinned ? `#/page/${encodeURIComponent(entry.id.split('_')[0] ?? '')}` : '';
    return `${entry.drawingType === 'mindcove' ? boardPage : wireframingPage}?${query}&publicid=${key || (await mintKey())}${page}`;
  },

  /** The page that opens it with `newproject` tells the members: this one is gone before it could. Rejects with the reason. */
  async createProject(
    kind: 'mindcove' | 'wireframe' | Start,
    { spaceid, company = '', title = '', icon }: NewProjectChoice,
  ): Promise<QZ_Project> {
    const [{ makeProject }, starts] = await Promise.all([import('./create/create-project.ts'), import('./create/starts.ts')]);
    const start = typeof kind === 'object' ? kind : kind === 'mindcove' ? starts.blankBoard : starts.blankWireframe;
    const project = await makeProject(start, title, { id: spaceid ?? '', clientid: company }, icon ? JSON.stringify({ icon }) : '');
    writeStoredText('qzAnnounceCreate', project.id, 'sessionStorage');
    return project;
  },

  /** Withdraws a project that nobody has seen, as the user has turned back while it was made. */
  async withdrawProject(project: QZ_Project): Promise<void> {
    await (await import('./create/create-project.ts')).withdraw(project);
  },

  /** Nothing when the service fails or takes too long. */
  async getLanding(asked = QZ_DerezManager.getWorkspaceLanding(QZ_UserSession.getUser())): Promise<LandingRecord | undefined> {
    const late = new Promise<undefined>((resolve) => setTimeout(resolve, LANDING_TIMEOUT));
    const landing = await Promise.race([asked.catch(() => undefined), late]);
    if (landing) rememberLayout(landing);
    return landing;
  },

  /** The last board, or a first one that is made for it. Nothing where the classic dashboard is to show. */
  async landingAddress(landing: LandingRecord | undefined): Promise<string | undefined> {
    if (landing?.layout !== 'new') return undefined;
    const { project, spaceId } = landing;
    try {
      if (project) return await this.addressOf({ ...project, drawingType: project.stamp }, { workspace: 'true' });
      if (spaceId === undefined) return undefined;
      // What can fail comes first: a board that is there can be opened.
      const key = await mintKey();
      const first = await this.createProject('mindcove', { spaceid: spaceId, icon: 'brainstorm' });
      return await this.addressOf(first, { workspace: 'true', ...this.starterFields }, key);
    } catch {
      return undefined;
    }
  },
};
