/*
 * Keeps the text editor and the stored document in step. An edit raises a counter and restarts a
 * short timer; when it fires, the text is sent together with the version it was based on. If the
 * store answers with a newer record, that one is merged into the text and the result is saved in
 * another round. Loads and saves pass through one queue, so they never overlap, and a failure ends
 * up in `problem` instead of rejecting.
 */
import type { Editor } from '@tiptap/core';
import { problemText } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_DocData } from '#common/records/documents.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { mergeOps } from '#common/utils/merge-ops.ts';
import type { DocumentRecord } from '#contract/records/DocumentRecord.ts';
import { taskQueue } from '#contract/task-queue.ts';
import { operationSeparator } from '#subjects/notices/activity.ts';
import { returnFromInside } from '#subjects/return-from-inside.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import { toOps, toTree } from '../../powerups/writing/rich-text/ops.ts';
import { addActivity } from '../record-activity.ts';
import { type DocumentText, decompressedText, type Op, readRichText, writeDocument } from './stored-form.ts';

const quietTime = 1000;
/**
 * Both in milliseconds. The longer one applies after a failure with changes still unsaved.
 */
const retryTime = 5000;

/** Loads the document into the text editor, and saves it after each quiet second. What a co-editor has saved meanwhile is merged in. */
export class ProjectDocument {
  isLoaded = false;
  /** Why it could not be loaded or saved. */
  problem = '';
  private projectDoc = new QZ_DocData();
  /**
   * What the stored text holds besides its operations. It is written back with each save.
   */
  private pdoc: DocumentText = {};
  /** What is stored, as far as this window knows. */
  private stored = { version: 0, ops: [] as Op[] };
  /**
   * Counters instead of a flag, so that an edit made during a save is not taken for saved.
   */
  private changes = 0;
  private savedChanges = 0;
  private docUpdated = false;
  private timer = 0;
  private readonly queue = taskQueue();

  constructor(
    private readonly editor: EditorController,
    private readonly text: Editor,
  ) {
    text.on('update', () => this.noteChange());
  }

  get isUnsaved(): boolean {
    return this.changes !== this.savedChanges;
  }

  get title(): string {
    return this.pdoc.title || (this.editor.projectObj?.title ?? '');
  }

  /** The document as it is now, in its stored form. */
  get data(): string {
    return writeDocument({ ...this.pdoc, title: this.title }, toOps(this.text.getJSON()), this.text.getHTML());
  }

  refresh(): Promise<void> {
    return this.inTurn(async () => {
      const record = await this.editor.store?.document.load();
      // A loaded document is touched only by a higher version: with 4 stored, a record of 5 is
      // taken and one of 4 is ignored.
      if (!this.isLoaded || (record?.version ?? 0) > this.stored.version) await this.take(record);
    });
  }

  /** Saves at once what is not saved. It never rejects: `isUnsaved` tells. */
  flush(): Promise<void> {
    clearTimeout(this.timer);
    return this.inTurn(async () => {
      const { editor } = this;
      while (this.isUnsaved && editor.EDITOR) {
        // Noted before the save. If the count is 3 here and typing makes it 4 meanwhile, 3 is
        // marked as saved and the loop goes round again. An error leaves the loop through
        // `inTurn`, which plans the next try.
        const { changes } = this;
        if (await this.saveDocs()) this.savedChanges = changes;
      }
      // The canvas may have changes of its own, and then the window must not be shown as saved.
      if (!QZ_ChangeManager.getCHANGED()) editor.setSaveState();
    });
  }

  private noteChange(): void {
    this.changes++;
    this.editor.setUnSaveState();
    clearTimeout(this.timer);
    this.timer = window.setTimeout(() => this.flush(), quietTime);
  }

  private async take(record?: Partial<DocumentRecord> | null): Promise<void> {
    const { id: projectid, company: clientid } = this.editor.projectObj ?? {};
    const { pdoc, ops } = readRichText(await decompressedText(record ?? {}));
    // Passed through the schema so that these operations have the same shape as those read from
    // the editor. Otherwise mere differences in notation would look like edits to the merge.
    const theirs = toOps(this.text.schema.nodeFromJSON(toTree(ops)).toJSON());
    const fresh = { id: guidGenerator(), projectid, clientid, creator: QZ_UserSession.getUser().username, createDate: new Date() };
    // Needs the old `stored.ops` as the common base, so it must come before `stored` is replaced
    // below.
    this.show(this.isUnsaved ? mergeOps(this.stored.ops, toOps(this.text.getJSON()), theirs) : theirs);
    this.projectDoc = new QZ_DocData().cast(record ?? fresh);
    this.pdoc = pdoc;
    this.stored = { version: record?.version ?? 0, ops: theirs };
    this.isLoaded = true;
  }

  /** Only what differs is replaced, so that the caret stays; it is no step to undo. */
  private show(ops: Op[]): void {
    const { state, schema, view } = this.text;
    const { content } = schema.nodeFromJSON(toTree(ops));
    const start = state.doc.content.findDiffStart(content);
    const end = state.doc.content.findDiffEnd(content);
    if (start === null || !end) return;
    // Repeated text can make the two differences cross. For a paragraph 'aa' that becomes 'aaa',
    // the start is 3 and the ends are 1 and 2. The overlap of 2 moves the ends to 3 and 4, so one
    // letter is inserted at 3.
    const overlap = Math.max(0, start - Math.min(end.a, end.b));
    const target = state.doc.copy(content);
    const change = state.tr.replace(start, end.a + overlap, target.slice(start, end.b + overlap));
    // Fitting the slice may give another structure than the one wanted; then the whole content is
    // replaced.
    if (!change.doc.eq(target)) change.replaceWith(0, change.doc.content.size, content);
    // `preventUpdate` keeps `noteChange` from counting this as an edit by the user.
    view.dispatch(change.setMeta('addToHistory', false).setMeta('preventUpdate', true));
  }

  /** False when a newer one came instead, and the merged text is still to be saved. */
  private async saveDocs(): Promise<boolean> {
    // Read before the wait, so `stored` later holds what was sent and not what was typed since.
    const ops = toOps(this.text.getJSON());
    const record = { ...this.projectDoc, data: this.data, compressedData: '', version: this.stored.version };
    const answer = await this.editor.store?.document.save(record);
    if (answer?.newer) {
      // The changes still count as unsaved here, so `take` merges instead of overwriting them.
      await this.take(answer.newer);
      return false;
    }
    this.stored = { version: answer?.version ?? 0, ops };
    // Recorded at the first successful save of this window, not at each one.
    if (!this.docUpdated) addActivity('doc', `updated${operationSeparator}${this.editor.projectObj?.id}`, 'Doc', true);
    this.docUpdated = true;
    return true;
  }

  private inTurn(work: () => Promise<void>): Promise<void> {
    return this.queue(async () => {
      this.problem = await work().then(
        () => '',
        (error) => {
          returnFromInside(error);
          return problemText(error);
        },
      );
      // A failed load without changes is not repeated by itself; the panel offers a button for
      // that.
      if (this.problem && this.isUnsaved) this.timer = window.setTimeout(() => this.flush(), retryTime);
      this.editor.redraw();
    });
  }
}
