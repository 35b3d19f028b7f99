import type { QZ_Project } from '#common/records/QZ_Project.ts';
import type { DraftRecord, OpenedProject } from '#contract/main/files.ts';
import type { FileController } from './FileController.ts';
import type { FileStore } from './FileStore.ts';
import { type ProjectFileKind, projectFileKindOf } from './kinds.ts';

/** The state that the topics of the file controller share. The window's main object holds what others read of the open file. */
export class FileState {
  /** The open project has no file yet. */
  isUnsavedProject = false;
  unsavedProjectType: ProjectFileKind = 'wire';
  /** What its first save proposes as the name. */
  unsavedTitle = 'Untitled';
  /** The palette of the next new file. */
  selectedCategory = '';
  /** The whole path of the open file; empty without one. */
  filePath = '';
  /** The open file, while another program's content lies there. */
  changedFile = '';

  /**
   * `showProject` loads the interface of the window with the project of a file that has opened. `noteChange` hears that the
   * project folder has something which the file lacks.
   */
  constructor(
    protected readonly showProject: (store: FileStore) => Promise<void>,
    readonly noteChange = (): void => {},
  ) {}

  get kind(): ProjectFileKind {
    return this.filePath ? projectFileKindOf(this.filePath) : this.unsavedProjectType;
  }

  /** What a draft of the project is called. */
  get draft(): Pick<DraftRecord, 'title' | 'kind'> {
    return { title: this.filePath.replace(/^.*[/\\]/, '') || `${this.unsavedTitle}.${this.kind}`, kind: this.kind };
  }

  setFilePath(path: string): void {
    this.filePath = path;
    this.isUnsavedProject = path === '';
    qz_main.fileProjName = path.replace(/\.[^./\\]*$/, '');
  }

  setFolder({ address, id }: OpenedProject): void {
    qz_main.FILEMODE = true;
    qz_main.fileTmpDir = { name: address };
    qz_main.fileProjDir = `${address}/${id}/${id}`;
  }
}

declare global {
  interface QZ_Main {
    /** Works on the local project file of the window. */
    fileController?: FileController;
    /** The address of the window's temporary folder. */
    fileTmpDir?: { name: string };
    /** The address of the project folder: its pictures load from `${fileProjDir}/images/`. */
    fileProjDir?: string;
    /** The path of the open file without its extension; empty for a project that has no file yet. */
    fileProjName?: string;
    fileProjectObj?: QZ_Project;
    /** The file is saved under the password in `WIRE_ENCRYPT_KEY`. */
    WIRE_ENCRYPTED?: boolean;
    WIRE_ENCRYPT_KEY?: string;
    /** A save of the file runs. */
    saveProgress?: boolean;
  }

  interface QZ_EditorController {
    /** Writes the project XML; false when that failed. */
    saveTree(): Promise<boolean>;
  }
}
