/*
 * Lets a power-up write into the project: revisions, PDF exports, comments, mails and blocks from
 * packs. The methods check their input first, then work through a controller obtained with
 * `editor.use` or through a manager. Most answer with `succeed` or `fail`, so a refusal reaches
 * the power-up as an answer and not as an exception. Both methods for blocks ask `hasPacks` before
 * they copy anything.
 */
import { QZ_PackManager, QZ_PowerupManager } from '#common/managers.ts';
import { QZ_Global } from '#common/QZ_Global.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { alert } from '#common/widgets/questions.ts';
import { QZ_PagePool } from '#editor/model/QZ_PagePool.ts';
import { wordsOfMail } from '#subjects/account/about-service.ts';
import { type Asking, fail, succeed, textIn } from './asking.ts';

/** Revisions, exports, comments and mails, and blocks of packs. */
export const writingAnswers = {
  async createRevision({ editor }: Asking, title: string): Promise<unknown> {
    // A title of blanks is refused before the controller is asked for; a good title is handed on
    // untrimmed.
    if (!title.trim()) return fail('Invalid Title');
    // Without a controller the chain gives undefined, which ends in the same failure as a revision
    // that was not made.
    const revision = await (await editor.use('revisionController'))?.addRevision(title);
    return revision ? succeed(revision.id) : fail('The revision could not be made.');
  },

  /** The list of revisions may not have been opened yet. */
  async previewRevision({ editor }: Asking, id: string): Promise<void> {
    const revisions = await editor.use('revisionController');
    await revisions?.listRevisions();
    // A list that failed to load ends here quietly. Going on would tell the user that the revision
    // does not exist when that is not known.
    if (!revisions || revisions.listing === 'failed') return;
    // Revisions are looked up by the id of their list element, so id 12 is searched as
    // `qzRevisionItem12`.
    revisions.selectedRevision = revisions.getRevisionByHTMLID(`qzRevisionItem${id}`);
    // `previewRevision` gets no argument, so the selection has to be set before the call.
    if (revisions.selectedRevision) await revisions.previewRevision();
    else await alert('Selected revision does not exist. It may have been deleted.');
  },

  /** Exports the pages in the order of the ids. */
  async exportPDF({ editor }: Asking, pageIds: readonly string[]): Promise<unknown> {
    // An export that throws and one without a controller both leave `key` undefined, and so both
    // become the failure below.
    const key = await (await editor.use('exportController'))?.storePDF(pageIds).catch(() => undefined);
    // The key is appended without a separator.
    return key ? succeed(QZ_Global.getS3URL() + key) : fail('PDF export failed');
  },

  async addComment({ editor }: Asking, message: string, file?: File | Blob, name?: string, options?: object): Promise<unknown> {
    if (!message.trim()) return fail('Comment cannot be empty');
    // A page named in the options goes before the page on show. With neither, the empty id is
    // looked up in the pool like any other.
    const pageId = textIn(options, 'pageId') || editor.page?.eid || '';
    if (!QZ_PagePool.getPage(pageId)) return fail('There is no such page.');
    // A plain `Blob` has no name, so it is wrapped in a `File`. The name is the one given, else
    // the file's own, else `file`; the type is kept. Without a file, `given` stays undefined.
    const given = file && new File([file], name ?? (file instanceof File ? file.name : 'file'), { type: file.type });
    const isAdded = await (await editor.use('commentController'))?.addForPage(pageId, message, given);
    return isAdded ? succeed() : fail('The comment could not be added.');
  },

  async sendEmail({ project }: Asking, to: string, subject: string, content: string): Promise<unknown> {
    // All three texts need more than blanks. Only the address is trimmed when it is sent; subject
    // and content go as they were given.
    if (![to, subject, content].every((text) => text.trim())) return fail('Email, Subject and Content are required');
    const answer = await QZ_PowerupManager.sendEmail(QZ_UserSession.getUser(), project, to.trim(), subject, content);
    // Success is the exact text `success`; every other answer counts as a failure.
    if (answer !== 'success') return fail('Could not send email');
    return succeed(await wordsOfMail('Email sent successfully', to.trim(), subject));
  },

  /** Each stands a little right of and below the one before. */
  async addBlock2Wireframe(asking: Asking, options?: object): Promise<unknown> {
    const { editor, project } = asking;
    // Missing `blocks` are parsed as `null`, which is no array, so they meet the same refusal as a
    // wrong type.
    const blocks: unknown = JSON.parse(textIn(options, 'blocks') || 'null');
    if (!Array.isArray(blocks)) return fail('“blocks” is no list.');
    if (!editor.isEditing) return fail('Blocks can be added only in editor mode.');
    // `Object(block)` turns null or a number in the list into an object that `textIn` can be
    // given. One unknown pack refuses the whole list, before the first block is copied.
    if (!(await hasPacks(asking, ...blocks.map((block) => textIn(Object(block), 'packid'))))) return fail(noSuchPack);
    const added = await QZ_PackManager.copyBlock2SaveComp(QZ_UserSession.getUser(), project.id, project.company, blocks);
    // Without the component list, placing starts from 0, 0.
    const start = (await editor.use('componentList'))?.getInitOffsets() ?? { offsetXPos: 0, offsetYPos: 0 };
    for (const [index, { id }] of added.entries()) {
      // The index starts at 0, hence the + 1. From a start of 100, 100 the first block lands at
      // 150, 150 and the third at 250, 250.
      const away = 50 * (index + 1);
      await editor.loadPackComponent(id, start.offsetXPos + away, start.offsetYPos + away, project.id);
    }
    // The refresh is not awaited, so the answer does not wait for the images.
    void qz_main.imageController?.refresh();
    return 'good';
  },

  async addBlockComponent(asking: Asking, options?: object): Promise<unknown> {
    const block = JSON.parse(textIn(options, 'compjson') || 'null');
    if (!block) return fail('“compjson” is missing.');
    // The default for `deletecomp` applies only when the key is left out; a null is passed on as
    // null.
    const { compid, packid, blockid, clientid, deletecomp = false } = block;
    if (!(await hasPacks(asking, packid, blockid))) return fail(noSuchPack);
    // The manager's own answer is returned, not wrapped in `succeed` as elsewhere.
    return QZ_PackManager.copy2BlockUI(QZ_UserSession.getUser(), compid, packid, blockid, clientid, deletecomp);
  },

  async openloomsdk({ editor }: Asking): Promise<unknown> {
    const meetings = await editor.use('videoChatController');
    // The answer tells that the recorder was asked to open, not that a recording was made.
    meetings?.openLoomRecording();
    return meetings ? succeed() : fail('This window cannot record.');
  },
};

const noSuchPack = 'This project has no such pack.';

/** The symbols of every other project are a pack as well. */
async function hasPacks({ project }: Asking, ...ids: readonly string[]): Promise<boolean> {
  // The list is fetched anew for each call, once for however many ids are asked about.
  const packs = await QZ_PackManager.listPacks(QZ_UserSession.getUser(), project);
  // Without ids this is true, so an empty list of blocks passes.
  return ids.every((id) => packs.some((pack) => pack.id === id));
}
