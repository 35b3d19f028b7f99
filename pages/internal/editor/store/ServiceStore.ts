import { keepFrameKey } from '#common/frame-key.ts';
import { QZ_PackManager, QZ_ProjectManager, QZ_RevisionManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_Project } from '#common/records/QZ_Project.ts';
import { QZ_Revision } from '#common/records/QZ_Revision.ts';
import { uploadFile } from '#common/remote.ts';
import { shell } from '#common/shell.ts';
import { compress, decompressedText } from '#common/utils/compressed.ts';
import type { OpenPageRecord } from '#contract/records/PageRecord.ts';
import type { OpenProjectRecord } from '#contract/records/ProjectRecord.ts';
import type { SavedPosition } from '#contract/rooms/edits.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import type { Drafts } from './Drafts.ts';
import type { DeletedPage, DocumentStore, ProjectStore, RevisionStore, StoredPage } from './ProjectStore.ts';
import { ServiceFiles } from './ServiceFiles.ts';

/** A project that the service keeps. */
export class ServiceStore implements ProjectStore {
  readonly revisions: RevisionStore = {
    list: async (pageid) => {
      const records = await QZ_RevisionManager.list(user(), this.company, this.id, pageid, false);
      return (records ?? []).map((record) => new QZ_Revision().cast(record));
    },
    read: async ({ pageid, id }) => (await this.askForPage(pageid, id))?.data,
    add: async (revision, text) => {
      const { data, ...compressed } = await this.pack(text);
      await QZ_RevisionManager.addRevision(user(), { ...revision, ...compressed }, data);
    },
    changeNote: (revision) => QZ_RevisionManager.changeRevisionNote(user(), revision),
    delete: ({ company, projectid, pageid, id }) => QZ_RevisionManager.deleteRevision(user(), company, projectid, pageid, id),
  };

  readonly document: DocumentStore = {
    load: () => QZ_ProjectManager.getDocs(user(), this.id),
    save: async (record) => {
      const compressed = { ...record, data: '', compressedData: await compress(record.data) };
      const answer = await QZ_ProjectManager.saveDocs(user(), this.id, compressed);
      if (!answer?.newer) qz_main.rtc?.announce('docSaved', {});
      return answer;
    },
  };

  readonly files = new ServiceFiles(this);

  private takesPictures = false;
  private takesCompressed = false;
  /** The long text that was sent or came last: it may go out again, or into a revision, and one that was looked at is restored. */
  private packed = { text: '', compressedData: '' };
  /** The page that came with the project. */
  private ahead: OpenPageRecord | null | undefined;

  constructor(
    readonly id: string,
    readonly company: string,
    /** The project, asked for ahead of `open`; it rejects when the window may not open it. */
    private asked?: Promise<OpenProjectRecord>,
    readonly drafts?: Promise<Drafts | null>,
    readonly lacksDrafts = false,
  ) {
    // `open` waits for it later, and tells why it has failed.
    asked?.catch(() => {});
  }

  async open(): Promise<QZ_Project> {
    const answer = await (this.asked ?? QZ_ProjectManager.getProjectInfoData(this.company, this.id));
    this.asked = undefined;
    this.ahead = answer.page;
    this.takesPictures = answer.takesPictures ?? false;
    this.takesCompressed = answer.takesCompressed ?? false;
    keepFrameKey(answer.frameKey);
    const { data, packOrder, unsaved, outdatedPictures } = answer;
    return Object.assign(new QZ_Project().cast(answer), { data, packOrder, unsaved, outdatedPictures });
  }

  get drawsPages(): boolean {
    return !this.takesPictures;
  }

  async saveProject({ data, ...project }: { readonly id: string; readonly data: string }): Promise<void> {
    const position = qz_main.rtc?.positionOf('');
    const record = { ...new QZ_Project().cast(project), id: this.id, data, ...told(position) };
    if ((await QZ_ProjectManager.saveNew(user(), record)) === false && qz_main.rtc?.isNumbered) throw new Error(outdated);
    if (position) qz_main.rtc?.noteSaved('', position);
  }

  async loadPage(eid: string): Promise<StoredPage | null> {
    qz_main.rtc?.expectPage(eid);
    const { ahead } = this;
    if (ahead?.eid === eid && ahead.isPart) return this.askForPage(eid, null);
    // By the time that another page is opened, what came of it would be outdated.
    this.ahead = undefined;
    return ahead?.eid === eid ? this.unpack(ahead) : this.askForPage(eid, null);
  }

  async takePart(eid: string): Promise<string | undefined> {
    const { ahead } = this;
    if (ahead?.eid !== eid || !ahead.isPart) return undefined;
    this.ahead = undefined;
    return (await this.unpack(ahead)).data;
  }

  private async askForPage(eid: string, revision: string | null): Promise<StoredPage | null> {
    const page = await QZ_ProjectManager.getPageData(user(), this.id, this.company, eid, qz_main.PUBLIC ?? false, revision, true, true);
    return page && this.unpack(page);
  }

  async savePage({ eid, pageName }: QZ_Page, text: string): Promise<Date> {
    const position = qz_main.rtc?.positionOf(eid);
    const page = { eid, name: pageName, projectid: this.id, ...told(position) };
    const date = await QZ_ProjectManager.savePage(user(), { ...page, ...(await this.pack(text)) });
    if (!date) throw new Error(outdated);
    if (position) qz_main.rtc?.noteSaved(eid, position);
    return date;
  }

  /** A long text is sent compressed: in the form of a call it is twice as long, and a request holds no more than 64 MB. */
  private async pack(text: string): Promise<{ data: string; compressedData?: string }> {
    if (!this.takesCompressed || text.length < long) return { data: text };
    if (this.packed.text !== text) this.packed = { text, compressedData: await compress(text) };
    return { data: '', compressedData: this.packed.compressedData };
  }

  private async unpack({ compressedData, ...page }: OpenPageRecord): Promise<StoredPage> {
    if (!compressedData) return page;
    if (this.packed.compressedData !== compressedData) this.packed = { text: await decompressedText({ compressedData }), compressedData };
    return { ...page, data: this.packed.text };
  }

  deletePage(eid: string, name: string): Promise<void> {
    return QZ_ProjectManager.deletePage(user(), { eid, projectid: this.id, name });
  }

  restorePage(eid: string): Promise<void> {
    return QZ_ProjectManager.restorePage(user(), { eid, projectid: this.id });
  }

  async listDeletedPages(): Promise<DeletedPage[]> {
    return (await QZ_ProjectManager.listDeletedPages(user(), this.company, this.id)) ?? [];
  }

  deletePageForever(page: DeletedPage): Promise<void> {
    return QZ_ProjectManager.deletePageForever(user(), { ...withoutText(page), projectid: this.id });
  }

  emptyPageTrash(pages: readonly DeletedPage[]): Promise<void> {
    return QZ_ProjectManager.emptyPageTrash(user(), pages.map(withoutText), this.id);
  }

  /** The category of the project is that of its making; what was shown last is in the order. */
  saveCategory({ category }: QZ_Project, _shown: string, order: string): Promise<void> {
    return QZ_ProjectManager.updateCategory(user(), this.id, this.company, category ?? '', order);
  }

  findOrphans(pageIds: string[]): Promise<StoredPage[]> {
    return QZ_ProjectManager.getOrphanedPages(user(), this.id, this.company, qz_main.PUBLIC ?? false, pageIds);
  }

  /** Has new pictures taken of these pages as they were saved. If the service cannot draw pages, the application does. */
  async requestPictures(eids: readonly string[]): Promise<void> {
    if (this.takesPictures) await shell.requestPictures({ project: this.id, company: this.company, pages: [...eids] });
    else await Promise.all(eids.map((eid) => QZ_ProjectManager.createPageScreenshotChrome(this.id, this.company, eid)));
  }

  keepExport(file: File, key: string): Promise<unknown> {
    return uploadFile('fileexport', { project: this.id, key }, file);
  }

  loadSymbols(ids: string[]): Promise<{ id: string; data: string }[]> {
    return QZ_PackManager.loadSymbols(ids, this.id, this.company);
  }

  async savePicture(eid: string, picture: Uint8Array<ArrayBuffer>): Promise<void> {
    const fields = { project: this.id, uid: eid, pagepicture: 'true', mime: 'image/png' };
    await uploadFile('upload', fields, new File([picture], `${eid}.png`, { type: 'image/png' }));
  }
}

/** The number of characters from which on a text is compressed. Compressing a shorter one would take longer than sending it. */
const long = 2 ** 20;

const user = QZ_UserSession.getUser;

/** The service needs the ids alone, and takes no request as long as the texts of a full trash. */
const withoutText = (page: DeletedPage): DeletedPage => ({ ...page, data: '' });

/** Only a service that numbers edits can tell what a text lacks. */
const told = (position?: SavedPosition) => (qz_main.rtc?.isNumbered ? { position } : {});

const outdated = 'Somebody else has changed this meanwhile';
