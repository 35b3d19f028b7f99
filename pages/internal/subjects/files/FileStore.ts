import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_Project } from '#common/records/QZ_Project.ts';
import type { QZ_Revision } from '#common/records/QZ_Revision.ts';
import { shell } from '#common/shell.ts';
import type { OpenedProject } from '#contract/main/files.ts';
import type { FileSymbol } from '#contract/project-import.ts';
import type { DocumentRecord } from '#contract/records/DocumentRecord.ts';
import type { FileController } from './FileController.ts';
import { categoryXml, drawingTypes } from './kinds.ts';
import { ProjectFileAssets } from './ProjectFileAssets.ts';
import { fileRevisions } from './revisions.ts';
import { type TrashedPage, trashListing } from './trash.ts';

/** The project of the open file, as an editor loads and stores it. The file itself changes when the file controller saves. */
export class FileStore {
  /** One that is made by a timer waits for the next save. */
  readonly revisions = {
    ...fileRevisions,
    add: (revision: QZ_Revision, text: string) => this.noted(fileRevisions.add(revision, text), !revision.auto),
    changeNote: (revision: QZ_Revision) => this.noted(fileRevisions.changeNote(revision)),
    delete: (revision: QZ_Revision) => this.noted(fileRevisions.delete(revision)),
  };

  readonly files: ProjectFileAssets;

  constructor(
    private readonly opened: OpenedProject,
    private readonly title: string,
    private readonly controller: FileController,
  ) {
    this.files = new ProjectFileAssets(controller);
  }

  readonly document = {
    load: async (): Promise<Partial<DocumentRecord> | null> => JSON.parse((await shell.readProjectText('docs/main.json')) ?? 'null'),

    /** A project without a file waits until the user saves it: a timer asks for no file name. */
    save: async (record: object): Promise<null> => {
      await shell.writeProjectText('docs/main.json', JSON.stringify({ ...record, updateDate: new Date() }));
      const isSaved = !this.controller.isUnsavedProject && (await this.controller.saveProject().catch(() => false));
      if (!isSaved) this.controller.noteChange();
      return null;
    },
  };

  async open(): Promise<QZ_Project> {
    const { id, projectXml: data } = this.opened;
    return Object.assign(new QZ_Project(), { id, data, title: this.title, drawingType: drawingTypes[this.controller.kind] });
  }

  saveProject({ data }: { readonly data: string }): Promise<void> {
    return shell.writeProjectText('project.xml', data);
  }

  async loadPage(eid: string): Promise<{ eid: string; name: string; data: string } | null> {
    const data = await shell.readProjectText(`pages/${eid}.xml`);
    return data === undefined ? null : { eid, name: '', data };
  }

  async savePage({ eid }: { readonly eid: string }, text: string): Promise<Date> {
    await shell.writeProjectText(`pages/${eid}.xml`, text);
    return new Date();
  }

  /** The page leaves its place only when the trash has it. */
  async deletePage(eid: string, name: string): Promise<void> {
    const entry = { eid, name, deletedBy: QZ_UserSession.getUser().username, deleteDate: new Date() };
    await shell.writeProjectText(`trash/${eid}.xml`, (await shell.readProjectText(`pages/${eid}.xml`)) ?? '');
    await trashListing.change((pages) => [...pages.filter((page) => page.eid !== eid), entry]);
    await shell.removeFromProject(`pages/${eid}.xml`);
  }

  async restorePage(eid: string): Promise<void> {
    const text = await shell.readProjectText(`trash/${eid}.xml`);
    // A page that was never drawn on has no text.
    if (text) await shell.writeProjectText(`pages/${eid}.xml`, text);
    await trashListing.change((pages) => pages.filter((page) => page.eid !== eid));
    await shell.removeFromProject(`trash/${eid}.xml`);
  }

  async listDeletedPages(): Promise<(TrashedPage & { data: string })[]> {
    const withText = async (page: TrashedPage) => ({ ...page, data: (await shell.readProjectText(`trash/${page.eid}.xml`)) ?? '' });
    return Promise.all((await trashListing.read()).map(withText));
  }

  async deletePageForever({ eid }: { readonly eid: string }): Promise<void> {
    await trashListing.change((pages) => pages.filter((page) => page.eid !== eid));
    await this.noted(Promise.all([shell.removeFromProject(`trash/${eid}.xml`), shell.removeFromProject(`revisions/${eid}`)]));
  }

  async emptyPageTrash(pages: readonly { readonly eid: string }[]): Promise<void> {
    await Promise.all(pages.map((page) => this.deletePageForever(page)));
  }

  async saveCategory(project: QZ_Project, shown: string, order: string): Promise<void> {
    project.category = shown;
    await shell.writeProjectText('category.xml', categoryXml(order));
  }

  /** Only a file that was exported from the service has any. */
  async loadSymbols(ids: string[]): Promise<FileSymbol[]> {
    const symbols: FileSymbol[] = JSON.parse((await shell.readProjectText('symbols.json')) ?? '[]');
    return symbols.filter(({ id }) => ids.includes(id));
  }

  /** A file is saved as a whole: it has no page that its project does not list. */
  async findOrphans(): Promise<[]> {
    return [];
  }

  /** A change of the folder is in the file only once that is saved. */
  private async noted(change: Promise<unknown>, isNews = true): Promise<void> {
    await change;
    if (isNews) this.controller.noteChange();
  }
}
