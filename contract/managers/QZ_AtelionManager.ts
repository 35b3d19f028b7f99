import type { AtelionRecord, NewAtelion, OpenAtelionRecord } from '../records/AtelionRecord.ts';
import type { ProjectRecord } from '../records/ProjectRecord.ts';
import type { Credentials } from '../records/UserRecord.ts';

/** Workspaces and the items in them. */
export interface QZ_AtelionManager {
  /** Any answer means done: the caller goes on with its own record. */
  create(company: string, space: NewAtelion, user: Credentials): Promise<unknown>;
  /** Null when the user may not open it. */
  getAtelionData(
    user: Credentials,
    spaceId: string,
    clientid: string,
    creator: string,
    isPublic: boolean,
    isIntegration: boolean,
  ): Promise<OpenAtelionRecord | null>;
  renameAtelion(user: Credentials, spaceId: string, clientid: string, title: string): Promise<unknown>;
  /** The order of the user's own list. */
  updateAtelionSort(user: Credentials, spaces: Pick<AtelionRecord, 'id' | 'sort'>[]): Promise<void>;
  updateSpaceSections(user: Credentials, spaceId: string, clientid: string, sections: string): Promise<void>;
  updateProjectSort(user: Credentials, projects: Pick<ProjectRecord, 'id' | 'sort'>[], spaceId: string, clientid: string): Promise<unknown>;
  /** Moves a project; a `spaceId` of null takes it out of all workspaces. */
  updateProjectSpaceID(
    user: Credentials,
    projectId: string,
    spaceId: string | null,
    fromSpaceId: string,
    toCompany: string,
    fromCompany: string,
    projectType: string,
    company: string,
  ): Promise<'success'>;
  /** The user's projects with this text in their title, the last changed first; `isRecent` leaves it at the first few. */
  searchAtelionProjects(user: Credentials, text: string, isIntegration: boolean, isRecent: boolean): Promise<ProjectRecord[]>;
}
