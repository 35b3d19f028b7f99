import { z } from 'zod';
import { type Calls, call, projectId, text, user } from '../shapes.ts';

/** Where the result of a job lies in the asset store. The window chooses it, with a new guid. */
export const exportKey = z
  .string()
  .regex(/^app\/lattico\/fileexport\/[\w-]{32,64}\.(pdf|png|wire|dsgn|board)$/)
  .meta({ examples: ['app/lattico/fileexport/0f8fad5b-d9cb-469f-a165-70867728950e.wire'] });

const project = z.object({ id: projectId });

/** Jobs that write a file under their key. */
export const QZ_ExportManager = {
  /** The saved project as a local project file; the mode of a board is "ideamode". */
  exportAsWire: call(
    { title: text },
    { key: exportKey },
    { fileName: text },
    { project },
    { user },
    { mode: text.nullish() },
  ).answers<string>(),
};
export type QZ_ExportManager = Calls<typeof QZ_ExportManager>;
