import { QZ_ProjectManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_Activity } from '#common/records/QZ_Activity.ts';
import type { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { guidGenerator } from '#common/utils/ids.ts';

export const operationSeparator = '--__--';

/**
 * Puts what the user did to a workspace, or to an item in it, into its feed; the notice of the change carries the entry to open feeds.
 * `operation` is a verb and its values.
 */
export function recordActivity(...entry: Parameters<typeof createActivity>): QZ_Activity {
  const activity = createActivity(...entry);
  // The change stands without its entry.
  storeActivity(activity).catch(() => {});
  return activity;
}

export const storeActivity = (activity: QZ_Activity): Promise<void> =>
  QZ_ProjectManager.addActivity(QZ_UserSession.getUser(), activity, false);

/** An entry of the user's, of this moment. */
export function createActivity(
  operation: string[],
  space: Pick<QZ_Atelion, 'id' | 'title' | 'clientid'>,
  project?: QZ_Project | null,
  given: Partial<Pick<QZ_Activity, 'type' | 'label' | 'action' | 'thumb'>> = {},
): QZ_Activity {
  const user = QZ_UserSession.getUser();
  const about = project
    ? {
        type: project.projectType === 'designfile' ? 'file' : 'project',
        label: project.title,
        action: true,
        projectid: project.id,
        projectType: project.drawingType === 'mindcove' ? 'mindcove' : project.projectType,
        thumb: project.thumbnailURL ?? '',
      }
    : { type: 'space', label: space.title };
  return Object.assign(new QZ_Activity(), about, given, {
    id: guidGenerator(),
    operation: operation.join(operationSeparator),
    spaceid: space.id,
    clientid: space.clientid,
    creator: user.username,
    creatorName: `${user.firstName} ${user.lastName}`.trim(),
    createDate: new Date(),
  });
}

/** The verb of an activity, between the user's name and the entry's label. */
export function getOperationName({ type, operation }: Pick<QZ_Activity, 'type' | 'operation'>): string {
  const [verb = ''] = operation.split(operationSeparator);
  return (verbs[verb] ?? 'changed the #').replace('#', type);
}

/** "#" stands for the kind of thing. */
const verbs: Record<string, string> = Object.assign(Object.create(null), {
  new: 'created the #',
  renamed: 'renamed a # to',
  duplicate: 'made the copy',
  move: 'moved in the #',
  lock: 'locked the #',
  unlock: 'unlocked the #',
  trash: 'trashed the #',
  restore: 'restored the #',
  delfromtrash: 'deleted the #',
  update: 'updated the #',
  updated: 'updated the #',
  icon: 'changed the icon of',
  owner: 'handed the space to',
  link: 'made a public link to',
  createdlink: 'made a public link to',
  unlink: 'removed the public link to',
  deletelink: 'removed the public link to',
  deletedrevision: 'deleted the revision',
  updatedrevisionnote: 'wrote the revision note',
  addednote: 'noted',
  newboard: 'added the status',
  editboard: 'renamed the status',
  deleteboard: 'deleted the status',
  addcomment: 'commented on',
  deletecomment: 'deleted a comment on',
});
