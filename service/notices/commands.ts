/*
 * Tells for each `cmd` what must be true before a notice is passed on. `deliveriesOf` looks the
 * command up by its own key and refuses a `cmd` that is not in the table. `isOfItem` then decides
 * which record the `Subject` is built on, `role` is compared with the sender's role there, and
 * `holds` with what the database says now. So a window must send its notice after the change is
 * stored, not before.
 */
import type { Notice } from '#contract/notices/channel.ts';
import type { Role } from '#contract/records/ProjectRecord.ts';
import type { Subject } from './Subject.ts';

/**
 * A flag left out counts as false, and without `holds` nothing is checked against the database, as
 * with `project_left`.
 */
export interface NoticeCommand {
  /** What the sender must at least be. */
  role: Role;
  /** The notice is about its item, not about its workspace as a whole. */
  isOfItem?: boolean;
  /** People who have just lost the workspace or item send and receive it too. */
  isParting?: boolean;
  /** Whether what it tells has happened. */
  holds?(subject: Subject, notice: Notice): boolean;
}

const isThere = (subject: Subject) => !subject.isGone && !subject.isInTrash;
/**
 * Also true once the record is gone, so a notice of a deletion still passes if the trash was
 * emptied meanwhile.
 */
const isAway = (subject: Subject) => !isThere(subject);
const isGone = (subject: Subject) => subject.isGone;
/**
 * `roleOf` joins the roles in item and workspace: somebody taken off an item who is still a member
 * of its workspace has not left.
 */
const hasLeft = (subject: Subject, { userObj }: Notice) => !subject.roleOf(userObj?.userid ?? '');

/**
 * Without `isOfItem` the subject gets no project id, so `isThere` looks at the workspace row.
 */
const ofSpace = (role: Role, ...names: string[]) => Object.fromEntries(names.map((name) => [name, { role, holds: isThere }]));
/**
 * Here `isThere` looks at the item's own row alone, so it also works for an item that lies in no
 * workspace. `ofItem('Editor', 'powerup_sync')` gives one entry, `powerup_sync`, with role Editor.
 */
const ofItem = (role: Role, ...names: string[]) =>
  Object.fromEntries(names.map((name) => [name, { role, holds: isThere, isOfItem: true }]));

/** Everything that windows may tell each other, by its `cmd`. */
export const noticeCommands: Record<string, NoticeCommand> = {
  ...ofSpace('Editor', 'atelion_sectionsort', 'atelionproject_sort', 'atelion_addthirdpartyapp'),
  ...ofSpace('Editor', 'atelion_pagesync', 'atelionprojectpowerup_pagesync'),
  ...ofSpace('Editor', 'uninstall_powerup', 'atelionpowerup_updatepubliclink', 'atelionpowerup_pin', 'atelionpowerup_unpin'),
  ...ofSpace('Admin', 'atelion_add', 'atelion_rename', 'atelion_coverart', 'atelion_icon', 'atelion_linkadd', 'atelion_linkrem'),
  ...ofSpace('Admin', 'atelion_addcollaborator', 'atelion_modifycollaborator'),
  atelion_sort: { role: 'Reviewer' },
  atelion_restore: { role: 'Owner', isParting: true, holds: isThere },
  atelion_delete: { role: 'Owner', isParting: true, holds: isAway },
  atelion_trashdelete: { role: 'Owner', isParting: true, holds: isGone },
  atelion_removecollaborator: { role: 'Reviewer', isParting: true, holds: hasLeft },

  ...ofItem('Reviewer', 'notification_sync', 'addComment', 'editComment', 'delComment'),
  ...ofItem('Editor', 'powerup_sync'),
  ...ofItem('Reviewer', 'atelion_designfileaddcomment', 'atelion_designfileeditcomment'),
  ...ofItem('Reviewer', 'atelion_designfileeditcommentmarker', 'atelion_designfiledeletecomment'),
  ...ofItem('Editor', 'atelion_updatedesignfilestatus', 'atelion_updatedesignfileoptions', 'atelion_updatedesignfilenotes'),
  ...ofItem('Editor', 'atelion_adddesignfileversion', 'atelion_deletedesignfileversion', 'atelion_sortdesignfileversion'),
  ...ofItem('Editor', 'atelion_updatedesignfileversiontitle', 'atelion_updatedesignfilemaster'),
  ...ofItem('Editor', 'atelion_updatedesignembed', 'atelion_updatethirdpartyapp'),
  ...ofItem('Editor', 'atelionproject_add', 'atelionproject_rename', 'atelionproject_share'),
  ...ofItem('Admin', 'atelionproject_lock', 'atelionproject_unlock', 'atelionproject_restore', 'project_share'),
  ...ofItem('Admin', 'ateliondefault_addcollaborator', 'ateliondefault_modifycollaborator', 'atelion_removeteammember'),
  atelionproject_move: { role: 'Admin', isOfItem: true, isParting: true, holds: isThere },
  atelionproject_delete: { role: 'Admin', isOfItem: true, isParting: true, holds: isAway },
  atelionproject_trashdelete: { role: 'Admin', isOfItem: true, isParting: true, holds: isGone },
  ateliondefault_removecollaborator: { role: 'Reviewer', isOfItem: true, isParting: true, holds: hasLeft },
  project_left: { role: 'Reviewer', isOfItem: true, isParting: true },
};
