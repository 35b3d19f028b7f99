import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { EditorController } from '../EditorController.ts';

const longestGeneration = 15 * 60 * 1000;

export const leavingOperations = {
  /** Whether the window must not close unasked. What co-editors have heard of, the service keeps, though it is not saved. */
  get hasWorkToLose(): boolean {
    if (qz_main.imageController?.fileUploadInProgress || qz_main.docsController?.document.isUnsaved) return true;
    const documents = ['', ...this.changedPages.map(({ eid }) => eid)];
    return QZ_ChangeManager.getCHANGED() && !documents.every((document) => qz_main.rtc?.isKept(document));
  },

  /** Why leaving the project now would lose something; empty when it loses nothing. */
  leaveWarning(): string {
    const { hvoController: assistant, rtc } = qz_main;
    if (qz_main.videoChatController?.toggleVideoMode) return this.leaveWarnings.meeting;
    if (assistant?.thinking || assistant?.streamingReply) return this.leaveWarnings.reply;
    const jobs = new Map([...this.genPending, ...(rtc?.genPending ?? [])]);
    return [...jobs.values()].some((sent) => Date.now() - sent < longestGeneration) ? this.leaveWarnings.generation : '';
  },
} satisfies ThisType<EditorController>;
