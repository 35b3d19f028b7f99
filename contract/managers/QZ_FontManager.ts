/*
 * Declares the call that deletes a custom font, named together with its project's id.
 */
import { z } from 'zod';
import { type Calls, call, id, projectId, user } from '../shapes.ts';

export const QZ_FontManager = {
  deleteCustomFont: call({ user }, { font: z.object({ id, projectid: projectId }) }).answers(),
};
export type QZ_FontManager = Calls<typeof QZ_FontManager>;
