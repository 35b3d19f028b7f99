/*
 * Declares one call, which takes the arguments of its namesake in `QZ_ProjectManager` in the same
 * order, but without the leading `user`.
 */
import { z } from 'zod';
import { type Calls, call, company, email, projectId } from '../shapes.ts';

/** Projects of the former Flash editor. */
export const QZ_ProjectManagerFlash = {
  duplicateSharedProject: call({ company }, { project: z.object({ id: projectId }) }, { username: email }).answers<unknown>(),
};
export type QZ_ProjectManagerFlash = Calls<typeof QZ_ProjectManagerFlash>;
