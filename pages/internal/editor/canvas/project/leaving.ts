import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { EditorController } from '../EditorController.ts';

const longestGeneration = 15 * 60 * 1000;

/** Whoever closes a window waits no longer for a network that hangs: the work lies on this machine too. */
const longestGoodbye = 2000;

export const leavingOperations = {
  /** Whether the window must not close unasked. What co-editors have heard of, the service keeps, though it is not saved. */
  get hasWorkToLose(): boolean {
    if (qz_main.imageController?.fileUploadInProgress || qz_main.docsController?.document.isUnsaved) return true;
    const documents = ['', ...this.changedPages.map(({ eid }) => eid)];
    return QZ_ChangeManager.getCHANGED() && !documents.every((document) => qz_main.rtc?.isKept(document));
  },

  /** Ends what the user is writing, and waits until the service has what it can take at once. */
  async finishWork(): Promise<void> {
    this.endWriting();
    await qz_main.docsController?.document.flush();
    await Promise.all(['', ...this.changedPages.map(({ eid }) => eid)].map((document) => qz_main.rtc?.settled(document, longestGoodbye)));
  },

  /** What becomes of work that could not be saved; nothing for a file, which is closed as it was saved. */
  get comesBack(): string | undefined {
    const isKept = !qz_main.FILEMODE && !qz_main.imageController?.fileUploadInProgress && this.drafts !== null;
    return isKept ? 'What could not be saved comes back when you open this project on this computer.' : undefined;
  },

  /** Before the window closes with unsaved work. */
  async leaveDrafts(): Promise<void> {
    if (qz_main.FILEMODE) await this.dropDrafts();
    else await this.keepDrafts();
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
