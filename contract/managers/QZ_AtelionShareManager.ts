import { z } from 'zod';
import type { OpenAtelionRecord } from '../records/AtelionRecord.ts';
import { type Calls, call, company, email, spaceId, user } from '../shapes.ts';

/** The members of workspaces. */
export const QZ_AtelionShareManager = {
  getSpaceShareData: call({ user }, { spaceId }, { company }).answers<Omit<OpenAtelionRecord, 'projects'>>(),
  /** Only the owner adds administrators. */
  addCollaborator: call({ user }, { spaceId }, { userid: email }, { role: z.enum(['Reviewer', 'Editor', 'Admin']) }).answers<'success'>(),
  /** The user leaves. */
  removeAccessCollaborator: call({ user }, { spaceId }, { company }).answers<unknown>(),
};
export type QZ_AtelionShareManager = Calls<typeof QZ_AtelionShareManager>;
