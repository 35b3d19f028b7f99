import { keepTyped } from '#common/kept/typing.ts';
import { fetchFromService } from '#common/remote.ts';
import {
  isAnythingOnItsWay,
  isAnythingUnfinished,
  lossesNow,
  saveUnfinished,
  sendUnfinished,
  storeUnfinished,
} from '#common/unfinished.ts';
import { focusedElement } from '#common/utils/focus.ts';
import { askToSave, confirm } from '#common/widgets/questions.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import type { EditorController } from '../EditorController.ts';

export const notSaved = 'Project is not saved. Do you want to close window?';

const longestGeneration = 15 * 60 * 1000;

/** How long a closing window waits for a network that hangs, in milliseconds: the work lies on this machine too. */
const longestGoodbye = 2000;
/** How long a service that is still there takes to say so at the most, in milliseconds. */
const longestSilence = 3000;

export const leavingOperations = {
  /** Whether there is something to finish before the window goes, though the project is saved. */
  get hasLooseEnds(): boolean {
    const { imageController: images, docsController: documents, rtc } = qz_main;
    const isUnderWay = images?.fileUploadInProgress || documents?.document.isUnsaved || this.isWriting || this.outdatedPictures.size > 0;
    const isHeld = isAnythingUnfinished() || isAnythingOnItsWay();
    return isUnderWay || rtc?.isVoting || isHeld || this.leaveWarning() !== '';
  },

  /** A sentence for each thing that would be gone, besides what the project lacks. */
  get losses(): string[] {
    return [...(qz_main.imageController?.fileUploadInProgress ? ['Image uploading in progress.'] : []), ...lossesNow()];
  },

  /** Whether the project lacks something. What the service has heard of it keeps, though it is not saved. */
  get isUnsaved(): boolean {
    if (qz_main.docsController?.document.isUnsaved || qz_main.rtc?.isVoting) return true;
    // A page that a save is still sending is no longer marked as changed.
    const documents = ['', ...QZ_PagePool.getPages().data.map(({ eid }) => eid)];
    // What is drawn beside the project counts as a change, too.
    const isChanged = qz_main.SUGGESTMODE ? this.changedPages.length > 0 || this.failedSaves > 0 : QZ_ChangeManager.getCHANGED();
    return isChanged && !documents.every((document) => qz_main.rtc?.isKept(document));
  },

  /** Ends what the user is writing, and waits until the service has what it can take at once. */
  async finishWork(): Promise<void> {
    // Some fields hand their words over as they close: what these were is seen before.
    void keepTyped();
    this.endWriting();
    await storeUnfinished();
    await Promise.race([qz_main.docsController?.document.flush(), pause(longestGoodbye)]);
    // Nobody has changed what is still on its way here.
    const documents = this.projectObj ? ['', ...this.changedPages.map(({ eid }) => eid)] : [];
    const votedOn = qz_main.rtc?.isVoting ? qz_main.rtc.own.all.map(({ document }) => document) : [];
    await Promise.all([...documents, ...votedOn].map((document) => qz_main.rtc?.settled(document, longestGoodbye)));
  },

  /** Ends what the user is writing, and saves the project where that lacks something. */
  async saveWork(): Promise<void> {
    await this.finishWork();
    await (this.changedPages.length > 0 || this.isUnsaved ? this.saveProject() : this.saving);
  },

  /** Every way out of the project asks this: it stores what can be stored, and then tells what would be lost. False when the user stays. */
  async mayLeave(isClosing = false): Promise<boolean> {
    const field = focusedElement();
    const leaves = await finishAndAsk(this, isClosing);
    // The user stays, and goes on writing.
    if (!leaves && field instanceof HTMLElement) field.focus({ preventScroll: true });
    return leaves;
  },

  /** What becomes of work that could not be saved; a file is a matter of its user. */
  get comesBack(): string | undefined {
    return !qz_main.FILEMODE && this.drafts ? 'What could not be saved comes back when you open this project on this computer.' : undefined;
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

async function finishAndAsk(editor: EditorController, isClosing: boolean): Promise<boolean> {
  const warning = editor.leaveWarning();
  if (warning && !(await confirm(warning, { action: 'Leave' }))) return false;
  if (qz_main.FILEMODE) await editor.finishWork();
  else await whileServiceAnswers(editor.saveWork().then(() => editor.askForPictures()));
  await sendUnfinished();
  const { losses, isUnsaved, comesBack } = editor;
  if (!isUnsaved && losses.length === 0) return true;
  const unsaved = isClosing ? notSaved : 'Exit project with unsaved changes?';
  // Whoever goes elsewhere hears of pictures on their way first.
  const isOfProject = isUnsaved && (isClosing || !qz_main.imageController?.fileUploadInProgress);
  const question = isOfProject ? unsaved : `${losses.join(' ')} ${isClosing ? 'Do you want to close window?' : 'Exit project?'}`;
  const others = isOfProject ? losses : ['The project has unsaved changes.'];
  const detail = (isUnsaved && [...others, comesBack ?? ''].join(' ').trim()) || undefined;
  if (isUnsaved && qz_main.FILEMODE) return mayLeaveFile(editor, question, detail);
  const leaves = await confirm(question, { action: isClosing ? 'Close' : 'Exit', danger: true, detail });
  if (leaves) await editor.keepDrafts();
  return leaves;
}

/** Nobody but its user puts anything into a file. */
async function mayLeaveFile(editor: EditorController, question: string, detail?: string): Promise<boolean> {
  const isWanted = await askToSave(question, detail);
  if (isWanted === false) await editor.dropDrafts();
  if (!isWanted) return isWanted === false;
  await saveUnfinished();
  if (!(await editor.saveProject())) return false;
  // Recordings and the like are no part of the file, so they would be lost all the same.
  const { losses } = editor;
  return losses.length === 0 || confirm(`${losses.join(' ')} Do you want to go on?`, { action: 'Leave', danger: true });
}

/** Waits for a service that takes its time. In a network that swallows everything, none of its calls would ever end. */
async function whileServiceAnswers(work: Promise<unknown>): Promise<void> {
  let isDone = false;
  const end = work.finally(() => {
    isDone = true;
  });
  while (!isDone) {
    await Promise.race([end, pause(longestGoodbye)]);
    if (!isDone && !(await isServiceThere())) return;
  }
}

const isServiceThere = () =>
  fetchFromService('about', { signal: AbortSignal.timeout(longestSilence) }).then(
    () => true,
    () => false,
  );

const pause = (time: number) => new Promise((resolve) => setTimeout(resolve, time));
