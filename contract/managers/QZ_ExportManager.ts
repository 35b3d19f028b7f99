import { z } from 'zod';
import { type Calls, call, flag, id, projectId, text, user } from '../shapes.ts';

/** The path of an export job's result in the asset store. The window chooses it, with a new guid. */
export const exportKey = z
  .string()
  .regex(/^app\/lattico\/fileexport\/[\w-]{32,64}\.(pdf|png|wire|dsgn|board)$/)
  .meta({ examples: ['app/lattico/fileexport/0f8fad5b-d9cb-469f-a165-70867728950e.wire'] });

const project = z.object({ id: projectId });
const yesOrNo = z.enum(['yes', 'no']);

/** Jobs that write a file under their key, and answer "success" or "fail". */
export const QZ_ExportManager = {
  /** One saved page, unless the project says that it `takesPictures`. */
  exportPDFText: call({ key: exportKey }, { fileName: text }, { project }, { eid: id }, { user }, { isPublic: flag }).answers<string>(),
  /** The stored pictures of these pages, on the same condition. */
  exportPDF: call(
    { title: text },
    { key: exportKey },
    { fileName: text },
    { pages: z.array(z.object({ id, name: text, path: text })) },
    { project },
    { orientation: text },
    { paperSize: text },
    { comments: yesOrNo },
    { restrictsSize: yesOrNo },
    { user },
    { isPublic: flag },
    { hasCallouts: flag },
    { isInteractive: flag },
  ).answers<string>(),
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
