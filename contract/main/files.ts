/** The texts of a project folder. */
export type ProjectText =
  | 'project.xml'
  | 'images.xml'
  | 'category.xml'
  | 'trash.xml'
  | 'docs/main.json'
  | 'symbols.json'
  | `pages/${string}.xml`
  | `trash/${string}.xml`
  | `revisions/${string}/${string}.xml`;

/** A picture or another file of the image library, by its id. */
export type ProjectPicture = `images/${string}` | `images/thumbnails/${string}`;

export type NewProjectFiles = Record<'project.xml' | 'category.xml', string>;

export interface OpenedProject {
  id: string;
  projectXml: string;
  /** The address of the window's temporary folder; the project's pictures load from `${address}/${id}/${id}/images/`. */
  address: string;
  /** The file lacked work that a crash had left: it is back, or kept as a project of its own when another program has changed the file since. */
  draft?: 'back' | DraftRecord;
}

/** Work that no file has yet, as it was put aside on this computer. */
export interface DraftRecord {
  readonly id: string;
  /** The path of the file that lacks it; empty when it has none. */
  readonly file: string;
  readonly title: string;
  /** The extension that its file has or would have. */
  readonly kind: string;
  /** When it was put aside, in milliseconds. */
  readonly date: number;
  readonly isProtected: boolean;
}

/** A project file that is read without being opened. */
export interface UnpackedProject {
  /** The address of the folder: a file loads from `${address}${name}`. */
  address: string;
  names: string[];
}

/** An entry of the image library, with the type "font" an uploaded font, with "recording" the file of the comment that is its `name`. */
export interface CopiedFile {
  id: string;
  name: string;
  type: string;
}

/**
 * The project that the asking window has open, unpacked from a local project file. Paths are those that a dialog answered,
 * or that the system asked the application to open. A failure rejects with a sentence for the user.
 */
export interface FileOperations {
  /** Undefined when the file cannot be read without a password, or with this one. The project that was open then stays. */
  openProjectFile(path: string, password?: string): Promise<OpenedProject | undefined>;
  /** Undefined as for `openProjectFile`. A window has one such copy, until it asks for the next, drops it or closes. */
  unpackProjectFile(path: string, password?: string): Promise<UnpackedProject | undefined>;
  dropUnpackedProject(): Promise<void>;
  /** Starts a project that has no file yet. */
  createProject(id: string, texts: NewProjectFiles): Promise<OpenedProject>;
  /** Writes the file of a new project; the open one stays open. */
  createProjectFile(path: string, id: string, texts: NewProjectFiles): Promise<void>;
  /**
   * Writes the open project into a new or an existing file, protected when there is a password. A failed save leaves the old file whole.
   * False when another program has changed the open file since: then it is written only if that is to be replaced.
   */
  saveProjectFile(path: string, password?: string, replaces?: boolean): Promise<boolean>;
  /** Whether the open file still holds what this window has read or written. */
  isProjectFileOurs(): Promise<boolean>;
  /** Puts the open project aside, under its password if it has one, until its file is saved. */
  keepProjectDraft(draft: Pick<DraftRecord, 'title' | 'kind'>, password?: string): Promise<void>;
  dropProjectDraft(): Promise<void>;
  /** What a crash has left that no file has: once in each run of the application. */
  takeLeftDrafts(): Promise<DraftRecord[]>;
  /** Opens one of them as a project without a file; undefined when the password is wrong. */
  openProjectDraft(id: string, password?: string): Promise<OpenedProject | undefined>;
  deleteLeftDraft(id: string): Promise<void>;
  /** Writes what was exported to where the user wants it. */
  saveExport(path: string, content: Uint8Array): Promise<void>;
  /** Writes an exported folder with its files, by their plain names. Other files in it stay. */
  saveExportFolder(path: string, files: Readonly<Record<string, Uint8Array>>): Promise<void>;
  /** Opens a file in Visual Studio Code, where that is installed. */
  openInVSCode(path: string): Promise<void>;
  /** Undefined when the project has no such text. */
  readProjectText(name: ProjectText): Promise<string | undefined>;
  writeProjectText(name: ProjectText, text: string): Promise<void>;
  /** Takes the bytes, or the path of a file that the user chose. */
  storeProjectPicture(name: ProjectPicture, content: Uint8Array | string): Promise<void>;
  /** Keeps these files of the open project for a paste in any window, until the next such copy. */
  keepCopiedFiles(files: CopiedFile[]): Promise<void>;
  readCopiedFiles(): Promise<(CopiedFile & { bytes: Uint8Array<ArrayBuffer> })[]>;
  /** A page's name removes all its revisions: `revisions/<page>`. What does not exist is no error. */
  removeFromProject(name: ProjectText | ProjectPicture | `revisions/${string}`): Promise<void>;
}
