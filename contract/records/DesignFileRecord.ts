/** An uploaded picture, video, sound or PDF. It shares its id with its item in the workspace. */
export interface DesignFileRecord {
  id: string;
  title: string;
  /** The title of one of `statusList`, or empty. */
  status: string;
  masterfileid: string;
  creator: string;
  clientid: string;
  spaceid: string;
  createDate: Date;
  /** JSON text. */
  options: string;
  /** The versions in their order. */
  versions: VersionRecord[];
}

export interface VersionRecord {
  id: string;
  designfileid: string;
  /** The title. */
  version: string;
  notes: string;
  /** The number of the version, from 1. */
  sort: number;
  filetype: string;
  previewURL: string;
  /** Empty where there is no small picture of it. */
  thumbnailURL: string;
  /** 0 for what has no size of its own. */
  width: number;
  height: number;
  hasComments: boolean;
  comments: MarkerRecord[];
}

export interface MarkerRecord {
  id: string;
  designfileid: string;
  designfileversionid: string;
  /** "412,96" in the picture's own pixels, or a whole second of a video. */
  marker: string;
  createDate: Date;
  /** The video's picture at that second, or empty. */
  frameURL: string;
  messages: MessageRecord[];
}

export interface MessageRecord {
  id: string;
  markerid: string;
  creator: string;
  creatorName: string;
  message: string;
  isparent: boolean;
  createDate: Date;
}

/** Content of another service; it too shares its id with its item. */
export interface DesignEmbedRecord {
  id: string;
  title: string;
  status: string;
  /** The service whose sign the user chose for it; empty for its own. */
  icon: string;
  origurl: string;
  embedCode: string;
  embedType: string;
  /** The document that runs the code, apart from the application. */
  embedURL: string;
}

export const statusList = [
  { title: 'In progress', color: '#1d86d0' },
  { title: 'Needs review', color: '#e09a12' },
  { title: 'Changes requested', color: '#d13e3e' },
  { title: 'Approved', color: '#1f9d55' },
  { title: 'On hold', color: '#8a938f' },
] as const;

/** The largest design file, in bytes: 50 MB, counted as 50,000 whole kilobytes. */
export const largestDesignFile = 50_001 * 1024 - 1;

export function getCategoryByMimeType(type: string): string | undefined {
  return type === 'application/pdf' ? 'pdf' : /^(image|video|audio)\//.exec(type)?.[1];
}

/** Why a file is refused as a design file, or as a version of one of this category. */
export function faultsOf({ type, size }: { type: string; size: number }, category?: string): Faults {
  const isOtherKind = category !== undefined && getCategoryByMimeType(type) !== category;
  const isUnknown = !isOtherKind && !supported.test(type);
  return {
    ...(isOtherKind && { category: `You can upload only ${category} files` }),
    ...(isUnknown && { format: 'Supported formats are - JPG, GIF, PNG, SVG, PDF, MP4, OGG, WEBM, MP3, WAV' }),
    ...(size > largestDesignFile && { size: 'File size cannot exceed 50 MB' }),
  };
}

export type Faults = { category?: string; format?: string; size?: string };

const supported = /image\/(jpeg|png|gif|svg)|application\/pdf|video\/(mp4|ogg|webm)|audio\/(mpeg|ogg|wav|x-wav)/;
