import { longestTitle } from '../../../../contract/records/ProjectRecord.ts';
import { QZ_AtelionManager } from '../../common/managers.ts';
import { tellProblem } from '../../common/problems.ts';
import { QZ_UserSession } from '../../common/QZ_UserSession.ts';
import { QZ_Atelion } from '../../common/records/QZ_Atelion.ts';
import { guidGenerator } from '../../common/utils/ids.ts';
import type { MenuItem } from '../../common/widgets/menu.ts';
import { askText } from '../../common/widgets/questions.ts';
import type { AtelionController } from '../AtelionController.ts';
import { sectionsOf } from '../sections.ts';

/** Making and renaming workspaces. */
export const managingOperations = {
  async createNewSpaceHandler(): Promise<void> {
    const title = await askText('New space', { label: 'Name', action: 'Create', longest: longestTitle });
    if (title) await this.createSpaceServer(title).catch(tellProblem);
  },

  /** Makes a workspace and opens it; rejects with the service's reason. */
  async createSpaceServer(title: string): Promise<QZ_Atelion> {
    const user = QZ_UserSession.getUser();
    const made = { id: guidGenerator(), title, creator: user.username, clientid: user.company, membersCount: 1, coverArt: 'qzcoverart1' };
    const space = Object.assign(new QZ_Atelion(), made, { permissionType: 'Owner' as const });
    await this.changes.save(QZ_AtelionManager.create(user.company, space, user));
    this.atelionCollection.unshift(space);
    this.currentFilterType = 'all';
    await this.openAtelionHandler(space.id);
    return space;
  },

  /** What the menu of a workspace offers. */
  optionsOf(space: QZ_Atelion): MenuItem[] {
    const rename = () => void this.renameSpaceHandler(space);
    return this.mayRename(space) ? [{ label: 'Rename', icon: 'pencil', shortcut: 'F2', run: rename }] : [];
  },

  mayRename({ builtIn, permissionType }: QZ_Atelion): boolean {
    return !builtIn && (permissionType === 'Owner' || permissionType === 'Admin');
  },

  /** Puts the second section of the open workspace first, for all its members. */
  async saveSectionSorting(): Promise<void> {
    const { selectedAtelion: space, main } = this;
    if (!space) return;
    space.sections = sectionsOf(space)
      .map(({ code }) => code)
      .reverse()
      .join(',');
    main.redraw();
    const { id, clientid, sections } = space;
    await this.changes.save(QZ_AtelionManager.updateSpaceSections(QZ_UserSession.getUser(), id, clientid, sections)).catch(tellProblem);
  },

  async renameSpaceHandler(space: QZ_Atelion): Promise<void> {
    const title = await askText('Rename space', { label: 'Name', value: space.title, action: 'Rename', longest: longestTitle });
    if (!title || title === space.title) return;
    const renaming = this.changes.save(QZ_AtelionManager.renameAtelion(QZ_UserSession.getUser(), space.id, space.clientid, title));
    await renaming.then(() => Object.assign(space, { title })).catch(tellProblem);
    this.main.redraw();
  },
} satisfies ThisType<AtelionController>;
