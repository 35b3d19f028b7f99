import type { QZ_CustomFont } from '#common/records/fonts.ts';
import type { QZ_Image } from '#common/records/QZ_Image.ts';
import type { CopiedFile } from '#contract/main/files.ts';
import type { MediaType } from '#contract/records/PinEntry.ts';
import type { DBComponentRecord } from '#contract/records/SavedComponentRecord.ts';
import type { ProjectStore } from './ProjectStore.ts';

/** The files of a project: what its library lists, and its fonts. What fails rejects with a sentence for the user. */
export interface ProjectFiles {
  /** The service takes files up to a size, so many at once, and videos that every browser plays. */
  readonly hasLimits: boolean;
  /** The library, the newest first. */
  list(): Promise<QZ_Image[]>;
  /** Stores the file of a new entry. `progress` hears the share that has gone out. */
  add(image: QZ_Image, content: FileContent, signal?: AbortSignal, progress?: (share: number) => void): Promise<void>;
  /** Keeps what the pointer did in a recording beside it. */
  addTrack(recording: string, track: Blob): Promise<void>;
  /** Keeps the file of a recorded comment that comes from a project file. */
  addRecording(commentid: string, type: MediaType, content: Blob): Promise<void>;
  rename(image: QZ_Image): Promise<void>;
  delete(image: QZ_Image): Promise<void>;
  /** Answers the id under which the font is kept. */
  addFont(file: File): Promise<string>;
  readFont(font: QZ_CustomFont): Promise<ArrayBuffer>;
  deleteFont(font: QZ_CustomFont): Promise<void>;
  /** Gives files to whichever project a copy is pasted into, where the service does not have them. */
  handOver?(files: CopiedFile[]): Promise<void>;
  /** Takes over what stored components bring along, where the service has not done so. */
  take?(brought: Pick<DBComponentRecord, 'images' | 'customFonts' | 'recordings'>): Promise<void>;
}

export interface FileContent {
  readonly file: File;
  readonly thumbnail?: Blob;
}

/** The files of the open project. */
export function filesOf({ store }: { readonly store: ProjectStore | null }): ProjectFiles {
  if (!store) throw new Error('No project is open.');
  return store.files;
}
