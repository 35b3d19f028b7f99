import { z } from 'zod';
import type { SavedComponentRecord } from '../records/SavedComponentRecord.ts';
import { type Calls, call, company, id, longText, projectId, text, user } from '../shapes.ts';

/** A saved component as the palette lists it: its id and its name. */
const packItem = z.object({ n: id, l: text });
export type PackItem = z.output<typeof packItem>;

/** The components that projects keep. */
export const QZ_PackManager = {
  /** The newest first. */
  listComponents: call({ user }, { projectId }).answers<SavedComponentRecord[]>(),
  /** Adds one, or replaces the one with its id. */
  saveComponent: call({ user }, { projectId }, { component: z.object({ id, name: text, data: longText }) }).answers(),
  /** The masters of symbols, which are kept under their ids. One that is gone is left out. */
  loadSymbols: call({ ids: z.array(id) }, { projectId }, { company }).answers<Pick<SavedComponentRecord, 'id' | 'data'>[]>(),
  /** The pack of a project's own components has the project's id and company. */
  deleteComponent: call({ user }, { item: packItem }, { packId: projectId }, { company }).answers(),
};
export type QZ_PackManager = Calls<typeof QZ_PackManager>;
