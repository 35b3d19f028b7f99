import { z } from 'zod';
import type { AtelionRecord, OpenAtelionRecord } from '../records/AtelionRecord.ts';
import type { ProjectRecord } from '../records/ProjectRecord.ts';
import { type Calls, call, company, email, flag, id, projectId, spaceId, text, unread, user } from '../shapes.ts';
import { slug } from '../sharing.ts';

const newSpace = z.object({ id, title: text, coverArt: text.optional() });
export type NewAtelion = z.output<typeof newSpace>;

export interface FoundPage {
  eid: string;
  name: string;
  project: ProjectRecord;
}

/** A built-in picture or "custom" with the id of an upload, then perhaps its size and its position. */
const coverArt = text.regex(/^(custom#--__--#)?[\w-]{1,64}(#--__--#\d+,\d+(#--__--#-?\d+(\.\d+)?)?)?$/);

const order = z.array(z.object({ id, sort: z.number() }));

/** Workspaces and the items in them. */
export const QZ_AtelionManager = {
  /** Any answer means done: the caller goes on with its own record. */
  create: call({ company }, { space: newSpace }, { user }).answers<unknown>(),
  /** Null when the user may not open it. */
  getAtelionData: call(
    { user },
    { spaceId },
    { company },
    { creator: unread<string>() },
    { isPublic: flag },
    { isIntegration: flag },
  ).answers<OpenAtelionRecord | null>(),
  renameAtelion: call({ user }, { spaceId }, { company }, { title: text }).answers<unknown>(),
  /** The order of the user's own list. */
  updateAtelionSort: call({ user }, { order }).answers(),
  updateSpaceSections: call({ user }, { spaceId }, { company }, { sections: text }).answers(),
  updateProjectSort: call({ user }, { order }, { spaceId }, { company }).answers<unknown>(),
  /** Moves a project; a `spaceId` of null takes it out of all workspaces. */
  updateProjectSpaceID: call(
    { user },
    { projectId },
    { spaceId: spaceId.nullable() },
    { fromSpaceId: unread<string>() },
    { toCompany: company },
    { fromCompany: company },
    { projectType: unread<string>() },
    { company },
  ).answers<'success'>(),
  /** The user's projects with this text in their title, the last changed first; `isRecent` leaves it at the first few. */
  searchAtelionProjects: call({ user }, { search: text }, { isIntegration: flag }, { isRecent: flag }).answers<ProjectRecord[]>(),
  /** The pages of the user's projects with this text in their name; the last changed first. */
  searchPages: call({ user }, { search: text }).answers<FoundPage[]>(),
  /** "newclientid_" and the workspace's new company when it is done; else "notexists", "notaccepted" or "fail". */
  changeOwner: call({ user }, { space: z.looseObject({ id: spaceId }) }, { email }).answers<string>(),
  /** Turns its public link on or off; "exist" when the slug is taken. */
  updatePublic: call({ user }, { spaceId }, { slug: slug.nullable() }, { share: flag }, { company }).answers<'success' | 'exist'>(),

  updateAtelionArt: call({ user }, { spaceId }, { coverArt }, { company }).answers(),
  /** The workspace is left with the first built-in cover. */
  deleteAtelionCover: call({ user }, { spaceId }, { coverId: text }, { company }).answers(),
  deleteAtelionIcon: call({ user }, { spaceId }, { company }).answers(),
  /** JSON text; empty when none is stored. */
  getProducttourPreference: call({ user }).answers<string>(),
  updateProducttourPreference: call({ user }, { preference: text }).answers(),

  /** Moves it to the trash. */
  deleteAtelion: call({ user }, { spaceId }, { company }).answers<boolean>(),
  getAtelionTrashList: call({ user }).answers<AtelionRecord[]>(),
  getDesignProjectTrashList: call({ user }, { isIntegration: flag.optional() }, { family: text.optional() }).answers<ProjectRecord[]>(),
  restoreSpaceFromTrash: call({ user }, { spaceId }, { company }).answers<boolean>(),
  /** Deletes the workspace for good, with its items and their files. */
  deleteSpacefromTrash: call({ user }, { spaceId }, { company }).answers<unknown>(),
};
export type QZ_AtelionManager = Calls<typeof QZ_AtelionManager>;
