/*
 * Applies notices about whole workspaces to atelionCollection, by command. A receiver finds the
 * listed record by id and changes it in place, so that its loaded items survive; adding and
 * dropping change the list itself. Dropping also takes the items out of the other lists and leaves
 * the workspace if it is open.
 */
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import type { Notice, NoticeSpace } from '#contract/notices/channel.ts';
import type { Receivers } from '#subjects/notices/NoticeChannel.ts';
import type { AtelionController } from '../AtelionController.ts';

/** Updates the list when a notice about a whole workspace arrives. One about a workspace that the list lacks changes nothing. */
export function spaceNotices(atelion: AtelionController): Receivers {
  const about =
    (receive: (space: NoticeSpace, notice: Notice) => void) =>
    (notice: Notice): void => {
      if (notice.space) receive(notice.space, notice);
    };
  const takes = (field: 'title' | 'sections' | 'coverArt') =>
    about((space) => {
      const listed = atelion.getAtelion(space.id);
      if (listed) Object.assign(listed, { [field]: space[field] });
    });

  // Where the workspace is not listed, the values go to an object that is thrown away.
  const takeLink = about(({ id, share, publicURL }) =>
    Object.assign(atelion.getAtelion(id) ?? {}, { share, publicURL, urlslug: publicURL }),
  );

  const drop = ({ id }: NoticeSpace) => {
    // Looked up before the list is filtered, as afterwards it could not be found or compared with
    // the open one.
    const listed = atelion.getAtelion(id);
    atelion.atelionCollection = atelion.atelionCollection.filter((space) => space !== listed);
    atelion.projectController.dropItems(({ spaceId }) => spaceId === id);
    if (listed && listed === atelion.openSpace) atelion.closeAtelion();
  };
  const add = (space: NoticeSpace) => {
    if (atelion.getAtelion(space.id)) return;
    // Starts without items, whatever the notice carries, and unopened; they are loaded when the
    // user opens it. The filter is then reset, since another one could hide the newcomer.
    atelion.atelionCollection.unshift(Object.assign(new QZ_Atelion(), space, { projects: undefined, opened: false }));
    atelion.currentFilterType = 'all';
  };
  return {
    atelion_add: about(add),
    atelion_addcollaborator: about((space, { userObj }) => {
      if (QZ_UserSession.isUser(userObj?.userid ?? '')) add(space);
    }),
    // Back from the trash, or with a new owner, who may have it open.
    atelion_restore: about((space) => {
      atelion.atelionTrashController.drop(space.id);
      const listed = atelion.getAtelion(space.id);
      // A record marked as deleted is dropped, so that add makes a fresh one. A live one just
      // takes its new owner and role, and add then leaves it alone.
      if (listed?.isdeleted) drop(space);
      else if (listed) Object.assign(listed, { clientid: space.clientid, creator: space.creator, permissionType: space.permissionType });
      add(space);
    }),
    atelion_delete: about(drop),
    atelion_trashdelete: about((space) => {
      atelion.atelionTrashController.drop(space.id);
      drop(space);
      void atelion.main.dashboardController.updateProjectCounts();
    }),
    atelion_removecollaborator: about((space, { userObj }) => {
      if (QZ_UserSession.isUser(userObj?.userid ?? '')) drop(space);
    }),
    atelion_linkadd: takeLink,
    atelion_linkrem: takeLink,
    atelion_rename: takes('title'),
    atelion_sectionsort: takes('sections'),
    atelion_coverart: takes('coverArt'),
    // Another picture has the same address, but for the date.
    atelion_icon: about(({ id, icon }) => Object.assign(atelion.getAtelion(id) ?? {}, { icon, updateDate: new Date() })),
  };
}
