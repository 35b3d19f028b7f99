/** A group of file name extensions, as `{ name: 'Quazel', extensions: ['wire', 'mind'] }`. */
export interface FileFilter {
  name: string;
  extensions: string[];
}

export interface MessageBox {
  type?: 'info' | 'question' | 'warning' | 'error';
  message: string;
  detail?: string;
  /** The buttons from left to right; one "OK" when left out. */
  buttons?: string[];
  /** The button of the Enter key; the last one when left out. */
  defaultId?: number;
  /** The answer of the Escape key and of closing the box; the first button when left out. */
  cancelId?: number;
}

export interface OpenDialog {
  filters?: FileFilter[];
  multiple?: boolean;
}

export interface SaveDialog {
  title?: string;
  message?: string;
  /** A file name, or a path that the user was given before. */
  defaultPath?: string;
  filters?: FileFilter[];
}

/** A path that a dialog answers is one that the asking application may read and write from then on. */
export interface DialogOperations {
  /** Answers the index of the pressed button. */
  showMessageBox(box: MessageBox): Promise<number>;
  /** Answers the real paths; none when cancelled. */
  showOpenDialog(dialog?: OpenDialog): Promise<string[]>;
  /** Answers the real path; undefined when cancelled. An existing file is replaced only after the user agreed. */
  showSaveDialog(dialog?: SaveDialog): Promise<string | undefined>;
}

/** What the save dialog shows of a folder. */
export interface FolderListing {
  path: string;
  parent?: string;
  entries: { name: string; path: string; isFolder: boolean }[];
}

/** What the pages of these dialogs call. */
export interface DialogPageOperations {
  /** Gives the user's answer and closes the dialog; rejects with a sentence for the user when it cannot be taken. */
  answerDialog(answer: unknown): Promise<void>;
  /** Only for the window of a save dialog; without a folder, the one where it begins. */
  listDialogFolder(folder?: string): Promise<FolderListing>;
}
