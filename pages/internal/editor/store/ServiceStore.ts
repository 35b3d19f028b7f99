import { QZ_ProjectManager } from '../../common/managers.ts';
import { QZ_UserSession } from '../../common/QZ_UserSession.ts';
import { QZ_Project } from '../../common/records/QZ_Project.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import type { ProjectStore, StoredPage } from './ProjectStore.ts';

/** A project that the service keeps. */
export class ServiceStore implements ProjectStore {
  constructor(
    readonly id: string,
    readonly company: string,
  ) {}

  async open(): Promise<QZ_Project> {
    const answer = await QZ_ProjectManager.getProjectInfoData(user(), this.company, this.id);
    return Object.assign(new QZ_Project().cast(answer), { data: answer.data });
  }

  saveProject({ id, data }: { readonly id: string; readonly data: string }): Promise<void> {
    return QZ_ProjectManager.saveNew(user(), { id, data });
  }

  loadPage(eid: string): Promise<StoredPage | null> {
    return QZ_ProjectManager.getPageData(user(), this.id, this.company, eid);
  }

  savePage({ eid, pageName }: QZ_Page, data: string): Promise<Date> {
    return QZ_ProjectManager.savePage(user(), { eid, name: pageName, projectid: this.id, data });
  }

  findOrphans(pageIds: string[]): Promise<StoredPage[]> {
    return QZ_ProjectManager.getOrphanedPages(user(), this.id, this.company, pageIds);
  }
}

const user = QZ_UserSession.getUser;
