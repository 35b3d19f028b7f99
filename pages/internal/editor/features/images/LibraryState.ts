import type { FileKind } from '#common/media/media-file.ts';
import { type PictureFile, pictureTypes } from '#common/media/picture-file.ts';
import type { QZ_Image } from '#common/records/QZ_Image.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import type { PlacingGesture } from '../../canvas/input/start-placing.ts';
import { filesOf, type ProjectFiles } from '../../store/ProjectFiles.ts';
import type { QZ_ImageEditor } from './editor/QZ_ImageEditor.ts';
import type { SourceNames } from './sources.ts';

/** A file that has just joined the library. */
export type Stored = PictureFile & { readonly image: QZ_Image };

/** The file that is on its way. */
export interface Upload {
  readonly file: File;
  readonly name: string;
  /** How much of it is converted, and then how much has gone out. */
  share: number;
  isConverting?: boolean;
  readonly cancel: AbortController;
}

/** The state that the topics of the image library share. */
export class LibraryState {
  /** What it takes and lists, unless a caller asks for a kind. */
  readonly kinds: readonly FileKind[] = ['image'];
  readonly pictureTypes = pictureTypes;
  /** What its texts call an entry and the project. */
  readonly words = { entry: 'image', project: 'wireframes', search: 'images' };
  /** What its menu of other sources holds, in this order. */
  readonly sources: SourceNames = {
    dropbox: 'Import from DropBox',
    gdrive: 'Import from Google Drive',
    bing: 'Web image search',
    unsplash: 'Stock photography',
    globalimage: 'Global Image Manager',
    ai: 'Generate with AI',
  };
  /** How far up and left of the pointer a dropped file has its corner, in page units. */
  readonly dropOffset: number = 0;
  /** The picture that is being dragged out of the library. */
  dragged: PlacingGesture | null = null;
  /** What the open dialog asks for. */
  wanted: readonly FileKind[] | undefined;

  /** The newest first. */
  imageCollection: readonly QZ_Image[] = [];
  /**
   * Whether the list is complete. Code that stores a picture without the library sets this to false, and the list is fetched when it next
   * shows.
   */
  listed = false;
  listing: 'loading' | 'failed' | 'done' = 'loading';
  /** Counts what has changed the list, so that an answer that was on its way meanwhile is not believed. */
  changes = 0;
  search = '';

  /** The files of the running batch that still wait, the oldest first. */
  uploadFiles: { readonly file: File; done(stored?: Stored): void }[] = [];
  totalCount = 0;
  upload: Upload | null = null;
  /** How many files are on their way for others, who tell of them. */
  storedBeside = 0;

  /** The request for the next entry that is chosen in the side panel. */
  waiting: { readonly prompt: string; answer(image?: QZ_Image): void } | null = null;
  /** What was selected when they asked. */
  waitsWith: unknown;
  dialog: { redraw(): void } | null = null;
  imageEditorController: QZ_ImageEditor | null = null;
  /** Goes on with a picture that the end of the connection has cut off. */
  resumeImageEditor: (() => void) | undefined;

  constructor(readonly editor: EditorController) {}

  /** A new picture is no larger: it may go on below the page, as a long screenshot does, but not beside it. */
  get roomForPicture(): { readonly width: number; readonly height: number } {
    return { width: this.editor.pageSize.width, height: Number.POSITIVE_INFINITY };
  }

  get files(): ProjectFiles {
    return filesOf(this.editor);
  }

  get shownKinds(): readonly FileKind[] {
    return this.wanted ?? this.kinds;
  }

  /** How far the running batch has come: "2 / 5". */
  get uploadCount(): string {
    return `${Math.max(1, this.totalCount - this.uploadFiles.length)} / ${this.totalCount}`;
  }

  get fileUploadInProgress(): boolean {
    return this.upload !== null || this.storedBeside > 0;
  }

  redraw(): void {
    this.editor.redraw();
    this.dialog?.redraw();
  }
}
