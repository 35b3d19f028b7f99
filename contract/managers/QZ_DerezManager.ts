import { z } from 'zod';
import type { AtelionRecord, OpenAtelionRecord } from '../records/AtelionRecord.ts';
import type { LandingRecord, WhatsNewRecord } from '../records/LandingRecord.ts';
import type { ProjectRecord } from '../records/ProjectRecord.ts';
import type { ConnectedApp } from '../records/ProviderRecord.ts';
import { type Calls, call, flag, projectId, spaceId, user } from '../shapes.ts';

/** What is the user's own: layout, last boards, favourites, the private workspace. */
export const QZ_DerezManager = {
  /** The language model that writes unless somebody chooses; empty where none runs, null where the AI is switched off. */
  findAIModel: call({ user }).answers<string | null>(),
  /** Why that model can do little on a board; empty where nothing is known against it. */
  findAIShortage: call({ user }).answers<string>(),
  /** What may use the user's account, the oldest first. */
  listConnectedApps: call({ user }).answers<ConnectedApp[]>(),

  getWorkspaceLanding: call({ user }).answers<LandingRecord>(),
  setWorkspaceLayout: call({ user }, { layout: z.enum(['new', 'old']) }).answers<boolean>(),
  /** The next landing is on it. */
  setLastBoard: call({ user }, { projectId }).answers(),

  /** Lists the workspaces in the user's order, without those in the trash. */
  getSpaceList: call({ user }).answers<AtelionRecord[]>(),
  /** Null when the user may not open it. */
  getAtelionData: call({ user }, { spaceId }, { isPublic: flag }).answers<Omit<OpenAtelionRecord, 'collaborators'> | null>(),
  /** The id of the user's private workspace, which is made if need be. */
  ensurePrivateSpace: call({ user }).answers<string>(),
  isPrivateSpace: call({ user }, { spaceId }).answers<boolean>(),

  /** The last opened first. */
  getRecentProjects: call({ user }).answers<ProjectRecord[]>(),
  /** The last added first. */
  getFavoriteProjects: call({ user }).answers<ProjectRecord[]>(),
  setProjectFavorite: call({ user }, { projectId }, { isFavorite: flag }).answers<string>(),

  getWhatsNew: call({ user }).answers<WhatsNewRecord | null>(),
  closeWhatsNew: call({ user }, { day: z.iso.date().meta({ examples: ['2026-03-05'] }) }).answers(),
};
export type QZ_DerezManager = Calls<typeof QZ_DerezManager>;
