/*
 * Turns each notice about an item into a change of the lists that are loaded. The receivers are
 * kept by command, and followNotices puts them on the channel. Most pass through a wrapper that
 * skips a notice without a project, then change, add or drop records by id. What they share is the
 * projects and projectsCount of each workspace, so a notice that is heard twice must not count
 * twice.
 */
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_Project } from '#common/records/QZ_Project.ts';
import { closePopovers } from '#common/widgets/popover.ts';
import type { Notice, NoticeProject } from '#contract/notices/channel.ts';
import type { Receivers } from '#subjects/notices/NoticeChannel.ts';
import type { AtelionController } from '../AtelionController.ts';

/** Updates the loaded lists when a notice about an item arrives. */
export function itemNotices(atelion: AtelionController): Receivers {
  const { projectController: items, atelionTrashController: trash } = atelion;
  const about =
    (receive: (project: NoticeProject, notice: Notice) => void) =>
    (notice: Notice): void => {
      if (notice.project) receive(notice.project, notice);
    };
  // Copies a single field: takes('title') sets title on the items with the id of the notice's
  // project and leaves the rest of their record.
  const takes = (field: 'title' | 'readonly') =>
    about((project) => items.changeItems(({ id }) => id === project.id, { [field]: project[field] }));
  // A notice without a workspace id is about the default workspace.
  const spaceOf = (spaceId?: string) => atelion.getAtelion(spaceId || 'default');
  // A pinned item holds the id of its project in category. The type is tested too, since a drawing
  // may have the same category and must not go along.
  const pinnedFrom =
    ({ id }: NoticeProject) =>
    ({ projectType, category }: QZ_Project) =>
      category === id && (projectType === 'powerup' || projectType === 'pinpage');

  // Does nothing if the items of the workspace are not loaded or the id is there already, so list
  // and count change together or not at all.
  const add = (project: NoticeProject) => {
    const space = spaceOf(project.spaceId);
    if (!space?.projects || space.projects.some(({ id }) => id === project.id)) return;
    const items = [new QZ_Project().cast(project), ...space.projects];
    // The default workspace has what was changed last in front.
    space.projects = space.id === 'default' ? items : inOrder(items);
    space.projectsCount++;
  };
  const takesLook = about(({ id, title, thumbnailURL, options, updateDate }) => {
    // Without a title the notice does not describe the item, and taking the other fields would
    // overwrite them with undefined.
    if (title)
      items.changeItems((item) => item.id === id, { title, thumbnailURL, options, updateDate: new Date(updateDate ?? Date.now()) });
  });
  const drop = (project: NoticeProject) => items.dropItems(({ id }) => id === project.id);
  const ofUser = (receive: (project: NoticeProject) => void) =>
    about((project, { userObj }) => {
      if (QZ_UserSession.isUser(userObj?.userid ?? '')) receive(project);
    });

  return {
    atelionproject_add: about(add),
    atelionproject_copy: about(add),
    ateliondefault_addcollaborator: ofUser(add),
    ateliondefault_removecollaborator: ofUser(drop),
    atelion_addthirdpartyapp({ projects = [] }) {
      // Projects may come as bare ids when the import is large. Those cannot be listed from here;
      // the refresh in followNotices brings them.
      for (const project of projects) if (typeof project === 'object') add(project);
      const isHere = projects.some((project) => typeof project === 'object' && spaceOf(project.spaceId) === atelion.openSpace);
      if (isHere) atelion.labelController.selectLabelByName('all');
    },
    atelion_updatethirdpartyapp: takesLook,
    atelion_updatedesignembed: takesLook,
    atelion_updatedesignfilemaster: takesLook,
    atelionproject_rename: takes('title'),
    atelionproject_lock: takes('readonly'),
    atelionproject_unlock: takes('readonly'),
    atelionproject_share: about(({ id, share, publicURL, urlview, enableComments, enableExport }) =>
      items.changeItems((item) => item.id === id, { share, publicURL, urlview, enableComments, enableExport }),
    ),
    atelionpowerup_updatepubliclink({ projectId, publicURL }) {
      // An empty or absent address means that the link is gone: share becomes false and publicURL
      // ''.
      items.changeItems(({ id }) => id === projectId, { share: Boolean(publicURL), publicURL: String(publicURL ?? '') });
      if (items.atelionProjectMenuId === projectId) closePopovers();
    },
    atelionproject_move: about((project, { fromSpaceId }) => {
      const from = spaceOf(fromSpaceId);
      // Counted before the item is filtered out. On a second hearing it is no longer there, so the
      // count stays, and add refuses it as well.
      if (from?.projects?.some(({ id }) => id === project.id)) from.projectsCount--;
      if (from?.projects) from.projects = from.projects.filter(({ id }) => id !== project.id);
      items.changeItems(({ id }) => id === project.id, { spaceId: project.spaceId, company: project.company });
      add(project);
    }),
    atelionproject_delete: about((project) => {
      drop(project);
      // Pinned items are only marked, not dropped, so that a restore can show them again.
      items.changeItems(pinnedFrom(project), { isdeleted: true });
    }),
    atelionproject_restore: about((project) => {
      trash.drop(project.id);
      add(project);
      // Comes after add, so that the record just added is unmarked too.
      items.changeItems((item) => item.id === project.id || pinnedFrom(project)(item), { isdeleted: false });
    }),
    atelionproject_trashdelete: about((project) => {
      trash.drop(project.id);
      drop(project);
    }),

    // An item that the sender did not know of yet keeps its place: a new one is in front.
    atelionproject_sort({ space: given }) {
      const space = given && atelion.getAtelion(given.id);
      if (!space?.projects) return;
      // Places count from 1: for poll, unknown, one, page the item "one" gets 3, though "unknown"
      // is not in the list.
      const places = new Map(given?.projects?.map((item, index) => [typeof item === 'string' ? item : item.id, index + 1]));
      for (const item of space.projects) item.sort = places.get(item.id) ?? item.sort;
      space.projects = inOrder(space.projects);
    },
    // Other projects of the company may still have it.
    uninstall_powerup({ powerupId, clientId, project }) {
      if (!powerupId || !clientId) return;
      const isOfCompany = ({ spaceId }: QZ_Project) => spaceOf(spaceId)?.clientid === clientId && !spaceOf(spaceId)?.builtIn;
      // Without a project in the notice the power-up goes from all the projects of the company
      // that are loaded.
      const isOfProject = ({ category }: QZ_Project) => !project || category === project.id;
      items.dropItems((item) => item.projectType === 'powerup' && item.powerupId === powerupId && isOfCompany(item) && isOfProject(item));
    },
    atelionprojectpowerup_pagesync({ projects, spaceId, type }) {
      if (!projects || !spaceId || !type) return;
      // Any type but 'delete' shows the items again.
      items.changeItems((item) => item.spaceId === spaceId && projects.includes(item.id), { isdeleted: type === 'delete' });
    },
  };
}

/** The order in which the service lists the items of a workspace. */
const inOrder = (items: QZ_Project[]) =>
  items.toSorted((one, other) => one.sort - other.sort || Number(other.createDate) - Number(one.createDate));
