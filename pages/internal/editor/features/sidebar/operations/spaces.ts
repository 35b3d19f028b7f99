import { QZ_DerezManager } from '#common/managers.ts';
import { tellProblem } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import { QZ_Project } from '#common/records/QZ_Project.ts';
import { spaceShareURL } from '#common/utils/addresses.ts';
import { copyToClipBoard4 } from '#common/utils/clipboard.ts';
import { keysWaitFor } from '#common/utils/keys.ts';
import { notice } from '#common/widgets/notice.ts';
import { openSharing } from '#subjects/sharing/open.ts';
import type { SettingsView } from '#subjects/space-settings/QZ_SpaceSettingsHost.ts';
import { renameSpace } from '#subjects/workspaces/spaces.ts';
import { findItem } from '#subjects/workspaces/with-item.ts';
import type { QZ_WorkspaceSidebarController } from '../QZ_WorkspaceSidebarController.ts';
import { asProject, asSpace, type SlimProject, type SlimSpace } from '../records.ts';

const settings = async () => (await keysWaitFor(import('#subjects/space-settings/QZ_SpaceSettingsHost.ts'))).QZ_SpaceSettingsHost;

/** Manages workspaces, with the dialogs that they share with projects. */
export const spaceOperations = {
  async newSpace(): Promise<void> {
    let gid = '';
    await (await settings()).create(({ id }) => {
      gid = `space:${id}`;
    });
    if (!gid) return;
    await this.fetchSpaces();
    this.setExpanded(gid, true);
    await this.createBoard(gid);
  },

  startSpaceRename(gid: string): void {
    this.renaming = { gid };
    this.renderNow();
  },

  renameSpace(space: SlimSpace, title: string): Promise<void> {
    const before = asSpace(space);
    const show = (title: string) => {
      Object.assign(this.listing.spaceOf(`space:${space.id}`) ?? {}, { title });
      this.editor.redraw();
    };
    return this.showAtOnce(show, space.title, title, () => renameSpace(before, title));
  },

  removeSpace(id: string): void {
    this.changes++;
    this.state.spaces = this.state.spaces.filter((space) => space.id !== id);
    delete this.state.items[`space:${id}`];
    this.render();
    if (id === this.editor.projectObj?.spaceId) void this.bar.leaveLostProject();
  },

  async openSpaceShare(space: SlimSpace): Promise<void> {
    await openSharing({ space: await wholeSpace(space) });
  },

  async openSpaceSettings(space: SlimSpace, action: SettingsView): Promise<void> {
    const [host, whole] = await Promise.all([settings(), wholeSpace(space), this.fetchGroup(`space:${space.id}`)]);
    const find = (id: string) => this.listing.copiesOf(id)[0];
    const open = (id: string) => id !== this.openId && void this.openRow(find(id) as SlimProject);
    await host.open(whole, action, { has: (id) => find(id) !== undefined, open });
  },

  async openForBoard(row: SlimProject, action: 'boardLink' | 'duplicate' | 'sendCopy'): Promise<void> {
    // What its owner lets the user do is in no row.
    const whole = action === 'duplicate' ? findItem(row.id).catch(() => undefined) : undefined;
    const [host, board = asProject(row)] = await Promise.all([settings(), whole, this.saveIfOpen(row)]);
    await host.openForBoard(board, action);
  },

  async copyMemberLink({ id }: SlimSpace): Promise<void> {
    const copied = () => notice('Member link copied. Only people in this space can open it');
    await copyToClipBoard4(spaceShareURL(id)).then(copied, tellProblem);
  },

  async importProjectFile(gid: string, { id }: SlimSpace): Promise<void> {
    const { importProject } = await import('#subjects/workspaces/import/import-project.ts');
    const project = await importProject(['wire', 'board'], id, (kind) => {
      this.importing = kind ? gid : '';
      if (kind) this.setExpanded(gid, true);
      this.redraw();
    });
    if (project) this.revealProject(gid, project.id);
  },

  async uploadDesignFiles(gid: string, { id }: SlimSpace): Promise<void> {
    const { chooseDesignFiles: chooseFiles, uploadDesignFiles } = await import('#subjects/designs/uploads.ts');
    const files = await chooseFiles();
    if (files.length > 0) this.setExpanded(gid, true);
    await uploadDesignFiles(files, id);
  },
} satisfies ThisType<QZ_WorkspaceSidebarController>;

/** The dialogs show its link and its items, which a row does not keep. Without an answer they say themselves what fails. */
async function wholeSpace(space: SlimSpace): Promise<QZ_Atelion> {
  const answer = await QZ_DerezManager.getAtelionData(QZ_UserSession.getUser(), space.id, false).catch(() => null);
  if (!answer) return asSpace(space);
  return Object.assign(new QZ_Atelion().cast(answer), { projects: answer.projects.map((project) => new QZ_Project().cast(project)) });
}
