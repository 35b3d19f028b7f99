import { shell } from '#common/shell.ts';
import { notice } from '#common/widgets/notice.ts';
import { alert } from '#common/widgets/questions.ts';
import { askFilePath } from './ask-file-path.ts';
import { askForChanged } from './ask-for-changed.ts';
import type { FileController } from './FileController.ts';
import { categoryXml } from './kinds.ts';

interface QueuedSave {
  savetree: boolean;
  savecategory: boolean;
  resolve: (isSaved: boolean) => void;
  reject: (error: unknown) => void;
}

const queue: QueuedSave[] = [];

/** The project folder goes back into its file, one save after another. */
export const fileSavingOperations = {
  /**
   * Saves the open project, on request with the project XML and the palette's category as they are now.
   * False when the project has no file yet and the user names none. A failure rejects after the user was told.
   */
  saveProject(savetree = false, savecategory = false): Promise<boolean> {
    if (qz_main.saveProgress) return new Promise((resolve, reject) => queue.push({ savetree, savecategory, resolve, reject }));
    qz_main.saveProgress = true;
    const save = this.saveOnce(savetree, savecategory);
    void this.saveQueued(save);
    return save;
  },

  /** When the first save fails, all that wait fail with it; after a later failure the rest waits for the next run. */
  async saveQueued(first: Promise<boolean>): Promise<void> {
    try {
      await first;
      for (let next = queue.shift(); next; next = queue.shift()) {
        try {
          next.resolve(await this.saveOnce(next.savetree, next.savecategory));
        } catch (error) {
          next.reject(error);
          break;
        }
      }
    } catch (error) {
      for (const { reject } of queue.splice(0)) reject(error);
    } finally {
      qz_main.saveProgress = false;
    }
  },

  async saveOnce(savetree: boolean, savecategory: boolean): Promise<boolean> {
    const path = this.filePath || (await askFilePath(this.unsavedProjectType, this.draft.title));
    if (!path) return false;
    try {
      if (savetree && (await qz_main.editorController?.saveTree()) === false) throw new Error('The list of pages could not be written.');
      if (savecategory) await shell.writeProjectText('category.xml', categoryXml(categoryText()));
      if (!(await write(path))) return await this.saveBeside(path);
    } catch (error) {
      void alert('Error! Try again', { detail: (error as Error).message });
      throw error;
    }
    if (this.isUnsavedProject) showAsFile(path);
    this.setFilePath(path);
    return true;
  },

  /** False, and the user is told once, when another program has changed the open file. */
  async isOurs(): Promise<boolean> {
    const isOurs = await shell.isProjectFileOurs();
    if (!isOurs && this.changedFile !== this.filePath) {
      const { title } = this.draft;
      notice(`Another program has changed “${title}”. Your changes are kept on this computer until you save`, { time: 20_000 });
    }
    this.changedFile = isOurs ? '' : this.filePath;
    return isOurs;
  },

  /** Another program has changed the file: the user says which version it keeps. */
  async saveBeside(path: string): Promise<boolean> {
    const answer = await askForChanged(path);
    if (answer === 'replace') return write(path, true);
    const copy = answer === 'copy' && (await askFilePath(this.kind, path.replace(/(\.[^.]*)$/, ' (copy)$1')));
    if (!copy || !(await write(copy))) return false;
    showAsFile(copy);
    this.setFilePath(copy);
    return true;
  },
} satisfies ThisType<FileController>;

const write = (path: string, replaces = false) =>
  shell.saveProjectFile(path, qz_main.WIRE_ENCRYPTED ? qz_main.WIRE_ENCRYPT_KEY : undefined, replaces);

/** The order of the palette's categories, led by the project's own. */
function categoryText(): string {
  const category = qz_main.editorController?.projectObj?.category ?? '';
  const entries = (qz_main.componentList?.unloadSortPacks() ?? '').split('--__--').filter(Boolean);
  if (entries.length === 0) return category;
  const own = entries.find((entry) => entry.startsWith(`${category}--||--`)) ?? `${category}--||--1`;
  return [own, ...entries.filter((entry) => entry !== own)].join('--__--');
}

/** Makes the window that of the file after its first save, for other windows and when it loads again. */
function showAsFile(path: string): void {
  history.replaceState(null, '', `?${new URLSearchParams({ file: path })}${location.hash}`);
  const project = qz_main.editorController?.projectObj;
  if (project) project.title = path.replace(/^.*[/\\]/, '');
}
