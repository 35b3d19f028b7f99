/** A picture or other file of a project's image library. */
export interface ImageRecord {
  /** The file name in the project's image folder. */
  id: string;
  name: string;
  creator: string;
  clientid: string;
  createDate: Date;
  projectid: string;
  width: number;
  height: number;
  /** "image" for a picture. */
  type: string;
}

/** The longest side of a picture, in pixels: a browser can draw nothing longer. */
export const longestPictureSide = 16_384;
/** A thumbnail fits into a square of this side. */
export const thumbnailSide = 320;
/** The side of the square into which the middle size of a photo fits, in pixels. */
export const middleSide = 1280;
/** What has no longer side than this is its own middle size: it has hardly more pixels. */
export const longestMiddle = 1.25 * middleSide;

/** Window and service refuse a picture in the same words. */
export const pictureRefusals = {
  damaged: 'This file is no picture, or a damaged one.',
  huge: 'A picture can be at most 16,384 pixels wide and high.',
};

/** The thumbnail of a video has its id without the ending. */
export const withoutEnding = (id: string): string => id.replace(/\.[^.]*$/, '');

/** What the pointer did in a recording lies beside it. */
export const trackFileOf = (id: string): string => `${withoutEnding(id)}.json`;
