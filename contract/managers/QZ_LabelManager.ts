import { z } from 'zod';
import { builtInLabels, type LabelListing, longestLabelName } from '../records/LabelRecord.ts';
import type { ProjectRecord } from '../records/ProjectRecord.ts';
import { type Calls, call, count, id, text, user } from '../shapes.ts';

const label = z.object({
  id: id.refine((given) => !Object.hasOwn(builtInLabels, given)),
  name: z.string().max(longestLabelName).regex(/\S/, 'Label name cannot be empty'),
  color: text,
  projects: z.string().max(2 ** 20),
  createDate: z.date(),
});

/** The labels under which one user gathers projects. Nobody else sees them. */
export const QZ_LabelManager = {
  list: call({ user }).answers<LabelListing>(),
  /** The projects under a built-in or an own label, from all places; the last changed first. `start` is how many the window has already. */
  listProjects: call({ user }, { labelId: id }, { start: count.default(0) }).answers<ProjectRecord[]>(),
  add: call({ label }).answers(),
  /** Changes the name and the projects. With what the window had before, changes of the user's other windows stay. */
  update: call({ label: label.extend({ former: label.pick({ name: true, projects: true }).optional() }) }).answers(),
  deleteLabel: call({ label: z.object({ id }) }).answers(),
  /** Changes the order of labels, which is that of their dates. */
  updateLabels: call({ labels: z.array(z.object({ id, createDate: z.date() })) }).answers(),
};
export type QZ_LabelManager = Calls<typeof QZ_LabelManager>;
