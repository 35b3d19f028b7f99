import { z } from 'zod';
import {
  editorPermissions,
  type LinkContents,
  type LinkPermissions,
  type MembersRecord,
  reviewerPermissions,
  slugFault,
} from './records/SharingRecord.ts';
import { type Argument, call, company, email, flag, projectId, text, unread, user } from './shapes.ts';

export const role = z.enum(['Reviewer', 'Editor', 'Admin'], 'There is no such role.');
const permissions = Object.keys({ ...editorPermissions, ...reviewerPermissions });
const sharePerm = z.object(Object.fromEntries(permissions.map((name) => [name, flag.optional()]))).optional();
export const slug = text
  .refine((given) => !slugFault(given), 'A link has 5 to 200 letters, numbers, - and _.')
  .meta({ examples: ['a-slug'] });

/** The members of workspaces and of projects are managed alike. Only an owner makes administrators. */
export const memberCalls = <Subject extends Argument>(subject: Subject) => ({
  /** People without an account are mailed a link to join by. "spam": the address is a temporary one. */
  addCollaborator: call({ user }, subject, { userid: email }, { role }, { sharePerm }).answers<'success' | 'spam'>(),
  updateCollaborator: call({ user }, subject, { userid: email }, { role }, { sharePerm }).answers<'success'>(),
  removeCollaborator: call({ user }, subject, { userid: email }).answers<'success'>(),
});

const project = z.object({ id: projectId });
const published = project.extend({ share: flag });

const link = z.object({
  slug,
  urlview: text,
  enableExport: flag,
  enableComments: flag,
  enableDocs: flag,
  /** Empty for a link that asks for none. */
  key: text,
});
export type LinkSettings = z.output<typeof link>;

/** The calls of `QZ_ProjectManager` for members and public links. "exist" answers a slug that is taken. */
export const projectSharing = {
  ...memberCalls({ projectId }),
  getProjectCollaborators: call({ user }, { project }).answers<MembersRecord>(),

  /** Turns the link on or off, as the project says. Without a slug the link carries the project's id. */
  updateProjectPublic: call({ user }, { project: published }, { slug: slug.nullable() }).answers<'success' | 'exist'>(),
  updateMultipleProjectPublic: call(
    { user },
    { projects: z.array(published).max(1000) },
    { ipaddress: unread<string | null | undefined>() },
    { bucket: unread<string>() },
  ).answers<unknown>(),
  /** Publishes with all options at once: a link that is to have a key is never open. */
  savePublicLink: call({ user }, { projectId }, { link }).answers<'success' | 'exist'>(),
  /** What the editors of other versions call instead. */
  share2: call({ user }, { company }, { project: published }).answers<boolean>(),
  removePublicURL: call({ user }, { company }, { project }).answers(),
  changeURLView: call({ user }, { project: project.extend({ urlview: text }) }).answers(),
  getProjectPublicPermissionObj: call({ projectId }, { company }).answers<LinkPermissions | null>(),
  getLinkContents: call({ projectId }).answers<LinkContents>(),
};
