import { z } from 'zod';
import type { CodeFileRecord, CodeFilesRecord } from '../records/CodeFileRecord.ts';
import { type Calls, call, company, count, id, jsonOf, projectId, text, unread, user } from '../shapes.ts';

const entry = z.object({ id, parentid: z.union([id, z.literal('')]), name: text });

const data = z.object({
  projectid: projectId,
  clientid: unread<string>(),
  tree: jsonOf(z.array(entry).max(5000)).meta({ examples: ['[]'] }),
  convertType: text.nullish(),
  /** The one that the order began with. */
  version: count.optional(),
});

const file = z.object({
  projectid: projectId,
  id,
  name: text.min(1).max(200),
  importtype: z.enum(['fullpage', 'partpage']),
  pageid: id.nullable(),
  metadata: jsonOf(z.looseObject({ convertType: text, outline: z.string().max(400_000) })).meta({
    examples: ['{"convertType":"ct_tailwind","outline":"Text"}'],
  }),
});

/** The generated code of a project. */
export const QZ_BuildFileModeManager = {
  /** The newest first. `writing` has the ids of those whose code is being written. */
  listFiles: call({ user }, { projectId }, { company }).answers<{ files: CodeFileRecord[]; data: CodeFilesRecord; writing: string[] }>(),
  /** Makes an empty file. The room's "convertdesign2code" writes the code. */
  createFile: call({ user }, { file }).answers(),
  /** Keeps the order, unless somebody has changed it meanwhile: then that answers. */
  saveData: call({ user }, { data }).answers<{ newer?: CodeFilesRecord }>(),
  /** Empty while there is none. */
  downloadBuildFile: call({ user }, { projectId }, { company }, { id }, { revisionId: unread<string>() }).answers<string>(),
  renameFile: call({ user }, { name: text.min(1).max(200) }, { id }, { projectId }, { company }).answers(),
  deleteFile: call({ user }, { id }, { projectId }, { company }).answers(),
};
export type QZ_BuildFileModeManager = Calls<typeof QZ_BuildFileModeManager>;
