/** A comment or a reaction, as the JSON text of its pin holds it. */
export interface PinEntry {
  id: string;
  /** The date in ISO 8601. */
  createDate: string;
  firstName: string;
  lastName: string;
  /** The author's account. */
  clientid: string;
  username: string;
  /** A reaction has none. */
  message?: string;
  /** The length of a recording, in seconds. */
  duration?: number;
}

/** The id under which the service vouches for the user who has resolved a pin, as it does for entries. No real entry can have it. */
export const resolutionId = (cid: string): string => `resolved:${cid}`;

/** The property of a pin that holds each list. */
export const pinProperties = { comments: 'commentJson', reactions: 'reactionJson' } as const;
export type PinList = keyof typeof pinProperties;

/** The files of a recorded comment, with their formats. */
export const mediaFormats = { video: 'webm', audio: 'webm', thumbnail: 'jpg' } as const;
export type MediaType = keyof typeof mediaFormats;
export const mediaTypes = Object.keys(mediaFormats) as MediaType[];

/** A project file keeps them among its pictures, under this name. */
export const recordingFileOf = (commentid: string, type: MediaType): string => `${commentid}-${type}.${mediaFormats[type]}`;

/** Reads such a name. */
export function recordingOf(file: string): { commentid: string; type: MediaType } | undefined {
  const [, commentid, type] = /^([\w-]+)-(video|audio|thumbnail)\.\w+$/.exec(file) ?? [];
  return commentid && type && recordingFileOf(commentid, type as MediaType) === file ? { commentid, type: type as MediaType } : undefined;
}
