import { shell } from '#common/shell.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { notice } from '#common/widgets/notice.ts';
import { alert } from '#common/widgets/questions.ts';
import type { DraftRecord, OpenedProject } from '#contract/main/files.ts';
import { askPassword } from './ask-password.ts';
import type { FileController } from './FileController.ts';
import { FileStore } from './FileStore.ts';
import { openDraftWindow } from './file-windows.ts';
import { blankProject, type PageSize, type ProjectFileKind } from './kinds.ts';

/** A file, or a new project without one, comes into the window. */
export const fileOpeningOperations = {
  /** Opens a file that the user has chosen; asks for its password when it has one, until it is right or the user gives up. */
  async openWireFile(path: string, password?: string): Promise<void> {
    try {
      const opened = await shell.openProjectFile(path, password);
      if (!opened) {
        if (password !== undefined) await alert(unreadable, { detail: unreadableNote });
        return await this.decryptWireFile(path);
      }
      qz_main.WIRE_ENCRYPTED = password !== undefined;
      qz_main.WIRE_ENCRYPT_KEY = password ?? 'nopass';
      this.setFilePath(path);
      await this.openProjectSync(opened);
      if (opened.draft === 'back') this.takeBack('Your unsaved changes are back');
      else if (opened.draft) tellApart(opened.draft);
    } catch (error) {
      await alert(password === undefined ? 'Error opening file. Try again!' : 'Cannot open file. Try again', {
        detail: (error as Error).message,
      });
    }
  },

  async decryptWireFile(path: string): Promise<void> {
    const password = await askPassword();
    if (password) await this.openWireFile(path, password);
  },

  /** Starts a project that asks for its file at the first save. */
  async newProjectHandler(kind: ProjectFileKind = 'wire', size?: PageSize): Promise<void> {
    const opened = await shell.createProject(guidGenerator(), blankProject(kind, this.selectedCategory, size));
    qz_main.WIRE_ENCRYPTED = false;
    this.unsavedProjectType = kind;
    this.setFilePath('');
    await this.openProjectSync(opened);
  },

  /** Opens what was put aside, as a project that asks for its file at the first save. */
  async openDraft(id: string, kind: ProjectFileKind, isProtected: boolean): Promise<void> {
    const password = isProtected ? await askPassword() : undefined;
    if (isProtected && !password) return;
    try {
      const opened = await shell.openProjectDraft(id, password);
      if (!opened) {
        await alert('This is not its password');
        return await this.openDraft(id, kind, isProtected);
      }
      Object.assign(qz_main, { WIRE_ENCRYPTED: isProtected, WIRE_ENCRYPT_KEY: password ?? 'nopass' });
      this.unsavedProjectType = kind;
      this.setFilePath('');
      await this.openProjectSync(opened);
      this.takeBack('Your unsaved work is back. Save it to give it a file');
    } catch (error) {
      await alert('Error opening file. Try again!', { detail: (error as Error).message });
    }
  },

  takeBack(sentence: string): void {
    display_ActionIndicator(sentence);
    this.noteChange();
  },

  /** Makes the unpacked project the one of the window and loads the interface. */
  async openProjectSync(opened: OpenedProject): Promise<void> {
    this.setFolder(opened);
    const store = new FileStore(opened, this.draft.title, this);
    qz_main.fileProjectObj = await store.open();
    await this.showProject(store);
  },
} satisfies ThisType<FileController>;

/** Both are whole: the file as the other program has left it, and the user's work as a project of its own. */
function tellApart(draft: DraftRecord): void {
  const text = `“${draft.title}” was changed elsewhere: your unsaved version is kept as a project of its own`;
  notice(text, { action: 'Open', run: () => void openDraftWindow(draft), time: 60_000 });
}

const unreadable = 'Error opening file. Try again!.';
const unreadableNote =
  'Note: If the file was not encrypted, then it could be the file is corrupted in which case try to open an earlier version of the file or contact Quazel Support. ';
