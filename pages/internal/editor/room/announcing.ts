import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { QZ_CustomFont } from '#common/records/fonts.ts';
import type { QZ_Feedback } from '#common/records/QZ_Feedback.ts';
import type { QZ_Image } from '#common/records/QZ_Image.ts';
import type { QZ_Component } from '../model/QZ_Component.ts';
import type { RoomController } from './RoomController.ts';

type ColumnCommand = 'addboard' | 'editboard' | 'deleteboard' | 'sortboard' | 'sortworkflowItem' | 'moveworkflowItem';

/** A column of the workflow, or the move of an item from one to another. */
type Column = Partial<{ name: string; clientid: string; projectId: string; sortDate: unknown; srcBoard: string; dstBoard: string }>;

/** Announces to the others what features do to things that are not on a page. Who is not connected does not hear of it. */
export const announcingOperations = {
  commentSync(cmd: 'addComment' | 'editComment' | 'delComment' | 'resolveComment', feedback: QZ_Feedback): void {
    const { pageid, message: msg, creator: username, creatorName } = feedback;
    this.announce(cmd, { pageid, msg, username, creatorName, feedback });
  },

  customFontSync(cmd: 'addcustomfont' | 'deletecustomfont', customFontObj: QZ_CustomFont, forceLoadCustomFont = false): void {
    this.announce(cmd, cmd === 'addcustomfont' ? { forceLoadCustomFont, customFontObj } : { fontfamily: customFontObj.filename });
  },

  imageSync(cmd: 'addImage' | 'delImage' | 'renameImage' | 'refreshImageListing', image?: Pick<QZ_Image, 'id' | 'name'>): void {
    if (cmd === 'renameImage') this.announce(cmd, { imageID: image?.id, imageName: image?.name });
    else this.announce(cmd, cmd === 'delImage' ? { imageID: image?.id } : {});
  },

  compSync(cmd: 'uipackUpdate', packid: string, symbolid?: string): void {
    this.announce(cmd, { packid, ...(symbolid && { symbolid }), ...this.senderFields });
  },

  boardSync(cmd: ColumnCommand, boardid: string, { name, clientid, projectId, sortDate, srcBoard, dstBoard }: Column = {}): void {
    const fields: Partial<Record<ColumnCommand, object>> = {
      addboard: { name, clientid, projectId, sortDate },
      editboard: { name },
      moveworkflowItem: { srcBoardID: srcBoard, dstBoardID: dstBoard },
    };
    this.announce(cmd, { boardid, ...fields[cmd] });
  },

  videchatSync(cmd: 'startmeeting' | 'ismeetingexist' | 'leavemeeting' | 'livemeetings', presents = qz_main.PRESENTER_MODE): void {
    const { sender, senderName } = this.senderFields;
    const starter = cmd === 'startmeeting' && { startuser: senderName, startuseremail: sender };
    const message = { currentUserEmail: sender, ...starter, ...(presents && { presentmode: true }) };
    if (cmd === 'startmeeting' || cmd === 'leavemeeting') this.announceNow(cmd, message);
    else this.send(cmd, message);
  },

  /** The record itself is the message, and has its `cmd` and `sessionID` afterwards. */
  sendChatMsg(cmd: 'textmsg' | 'teamchathistory' | 'teamchattyping' | 'teamchathandoff', chat: object): void {
    this.send(cmd, Object.assign(chat, { cmd, sessionID: this.sessionID }));
  },

  /** Tells on the desktop what somebody else has done. */
  async showNotification(sender: string, senderName: string, msg: string, clickHandler?: () => unknown): Promise<void> {
    if (qz_main.FILEMODE || qz_main.PUBLIC || QZ_UserSession.isUser(sender)) return;
    (await import('#subjects/notices/desktop-notice.ts')).desktopNotice(senderName, msg, clickHandler);
  },

  timerSync(data: { type: string; timerObj: unknown }): void {
    this.announceNow('timersync', { data, ...this.senderFields });
  },

  /** `to` is a user name, or "*" for everybody. */
  signalArtifact({ cid, eid }: QZ_Component, to: string | number, data: unknown): void {
    if (to) this.send('artifactsignal', { sender: this.senderFields.sender, to: String(to), cid, eid, data });
  },

  /** The sender, for the commands that name one. */
  get senderFields(): { sender: string; senderName: string } {
    const { username, firstName, lastName } = QZ_UserSession.getUser();
    return { sender: username, senderName: `${firstName} ${lastName}` };
  },
} satisfies ThisType<RoomController>;

declare global {
  interface QZ_Main {
    /** The user presents, and the others follow. */
    PRESENTER_MODE?: boolean;
  }
}
