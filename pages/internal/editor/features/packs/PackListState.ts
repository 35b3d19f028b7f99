import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { QZ_User } from '#common/records/QZ_User.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { teamPackEnding } from '#contract/store.ts';
import { taskQueue } from '#contract/task-queue.ts';
import { attempt } from '#subjects/workspaces/attempt.ts';
import type { EditorController } from '../../canvas/EditorController.ts';

export type Category = QZ_ComponentList['categories'][number];

/** The state that the topics of the packs share. */
export class PackListState {
  private readonly inTurn = taskQueue();

  constructor(readonly editor: EditorController) {}

  get list(): QZ_ComponentList {
    return qz_main.componentList as QZ_ComponentList;
  }

  get user(): QZ_User {
    return QZ_UserSession.getUser();
  }

  get projectId(): string {
    return this.editor.projectObj?.id ?? '';
  }

  /** The team whose packs the palette has. */
  get company(): string {
    return (!qz_main.FILEMODE && this.editor.projectObj?.company) || this.user.company;
  }

  /** The record of a pack that the team is about to make. */
  newPack(name: string) {
    const { company } = this;
    const rights = { builtin: false, modify: true, custompack: true, importcategory: 'none', isMaster: true, isShared: false };
    return { id: guidGenerator() + teamPackEnding, clientid: company, masterClientid: company, name: name.trim(), ...rights };
  }

  /** The palette and the co-editors hear of a change that is stored. */
  async announce(packid: string, symbolid?: string): Promise<void> {
    qz_main.rtc?.compSync('uipackUpdate', packid, symbolid);
    await this.list.refreshPacks();
  }

  /** Sends changes one after the other, so that the last one holds. False when it fails, which the user is told. */
  async change(packid: string, send: () => Promise<unknown>): Promise<boolean> {
    const isDone = await this.inTurn(() => attempt('The change could not be saved', send()));
    await this.announce(packid);
    return isDone;
  }
}
