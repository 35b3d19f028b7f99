import { shell } from '#common/shell.ts';
import type { FileController } from '#subjects/files/FileController.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import { formOf, writeAhead } from '../../model/saved/written-page.ts';
import type { EditorController } from '../EditorController.ts';
import type { WritableEditor } from '../WritableEditor.ts';

/** Keeps a draft of a project file, with everything in the project that the file lacks. */
export const fileDraftOperations = {
  /** Puts the changes aside, after the saves that are asked for: these may leave nothing to put aside. */
  keepFileDraft(): Promise<void> {
    const keep = async () => {
      const files = qz_main.fileController;
      if (!files || !this.store || !this.projectObj || !QZ_ChangeManager.getCHANGED()) return;
      await Promise.all(this.changedPages.map(writeAhead));
      for (const page of this.changedPages) await this.store.savePage(page, formOf(page));
      await this.store.saveProject({ ...this.projectObj, data: this.getProjectXML() });
      await putAside(files);
    };
    const kept = this.saving.then(keep).catch(tellConsole);
    const { saving } = this;
    this.saving = kept.then(() => saving);
    return kept;
  },
} satisfies ThisType<WritableEditor>;

/** Deletes the draft, once running saves have ended: they would put it aside again. */
export async function dropFileDraft({ saving }: EditorController): Promise<void> {
  await saving;
  await shell.dropProjectDraft();
}

/** Stores a draft of everything in the project's folder. */
export const putAside = ({ draft }: FileController): Promise<void> =>
  shell.keepProjectDraft(draft, qz_main.WIRE_ENCRYPTED ? qz_main.WIRE_ENCRYPT_KEY : undefined).catch(tellConsole);

const tellConsole = (error: unknown): void => console.error('Unsaved work could not be put aside', error);
