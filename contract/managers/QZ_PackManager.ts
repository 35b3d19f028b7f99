import { z } from 'zod';
import type { DBComponentRecord, PackRecord, SavedComponentRecord } from '../records/SavedComponentRecord.ts';
import { type Calls, call, company, count, flag, id, jsonOf, longText, projectId, text, unread, user } from '../shapes.ts';

/** The id of a pack; for symbols, that of their project. */
const packId = id;
const name = z.string().trim().min(1).max(200);
const item = z.object({ n: id });
const filter = z.object({ id, name, sort: count });
const mergedPacks = jsonOf(z.array(z.object({ id })).max(200));
const newPack = z.object({ id, name, clientid: id });
/** A component of a pack. */
const block = z.object({ compid: id, packid: id });
/** Null for a project in a file. */
const openProject = z.object({ id: text.nullable() }).nullable();
const thumbnail = z
  .string()
  .max(2 ** 20)
  .regex(/^(data:image\/png;base64,[\w+/=]+)?$/)
  .meta({ examples: [''] });

/** The symbols of projects and the packs of teams. */
export const QZ_PackManager = {
  /** Has the service draw a library document under an export id, unless the project says that it `takesPictures`. The scale is "1x" or "2x". */
  exportComponentAsImage: call(
    { user },
    { library: longText },
    { exportId: id },
    { project: z.object({ id: projectId }) },
    { eid: id },
    { scale: text },
    { first: unread<boolean>() },
    { second: unread<boolean>() },
  ).answers<string>(),
  /** The project's symbols, its team's packs and those from the store. Without a project, those of the user's own team. */
  listPacks: call({ user }, { project: openProject }).answers<PackRecord[]>(),
  /** `merged` makes it a merged pack. */
  createPack: call({ user }, { pack: newPack }, { merged: mergedPacks.optional() }).answers(),
  updatePack: call({ user }, { pack: z.object({ id, name, includeCommon: flag, linkedSkillId: text }) }).answers(),
  /** One from the store only leaves the team's list. */
  deletePack: call({ user }, { packId }, { clientid: id }).answers(),
  cloneUIPack: call({ user }, { source: z.object({ id }) }, { pack: newPack }).answers(),
  updateMergeablePackData: call(
    { user },
    { packId },
    { merged: mergedPacks },
    { project: unread<unknown>() },
    { teamClientList: unread<unknown>() },
  ).answers(),
  /** Adds a pack of the store to a team's list. */
  installPack: call({ user }, { packId }, { clientid: id }).answers(),
  /** The pack that a category stands for, given by its own id or by that of its store item; empty for none. */
  getPackID: call({ category: text }).answers<string>(),
  /** Gives a new project's team the store pack that the project starts with. Any other category needs nothing. */
  createNewProjectFromPack: call({ user }, { category: text }, { projectId }).answers(),

  /** Lists the components in their order. */
  listComponents: call({ user }, { packId }).answers<SavedComponentRecord[]>(),
  /** Adds one, or replaces the one with its id. A pack keeps its own copies of the pictures and fonts. */
  saveComponent: call({ user }, { packId }, { component: z.object({ id, name, data: longText }) }).answers(),
  /** Without a thumbnail the component keeps the one it has; an empty one has it drawn again. */
  updateComponentDetails: call(
    { user },
    { item: item.extend({ l: name, filter: text }) },
    { packId },
    { thumbnail: thumbnail.nullable() },
  ).answers(),
  deleteComponent: call({ user }, { item }, { packId }, { company }).answers(),
  sortComponents: call({ items: z.array(item.extend({ sort: count })) }, { packId }).answers(),
  /** Null for one that is gone. */
  loadPackComponent: call({ id }, { packId }, { project: openProject }).answers<DBComponentRecord | null>(),
  /** Copies components of packs into the project, and answers the copies. */
  copyBlock2SaveComp: call({ user }, { projectId }, { company }, { blocks: z.array(block).max(100) }).answers<{ id: string }[]>(),
  /** Copies a component from one pack into another, or moves it there. */
  copy2BlockUI: call(
    { user },
    { compid: id },
    { packid: id },
    { blockid: id },
    { clientid: unread<string>() },
    { deletecomp: flag },
  ).answers<string>(),
  /** The masters of symbols, which are kept under their ids. One that is gone is left out. */
  loadSymbols: call({ ids: z.array(id) }, { projectId }, { company }).answers<{ id: string; data: string }[]>(),

  /** Adds a filter, or renames the one with its id. */
  saveFilter: call({ user }, { filter }, { packId }).answers(),
  /** The components of the filter stay, without one. */
  deleteFilter: call({ user }, { filterId: id }, { packId }).answers(),
  updateFilterSortorder: call({ user }, { filters: z.array(filter) }, { packId }).answers(),
  updateMultipleComponentFilter: call({ user }, { items: z.array(item.extend({ filter: text })) }, { packId }).answers(),
};
export type QZ_PackManager = Calls<typeof QZ_PackManager>;
