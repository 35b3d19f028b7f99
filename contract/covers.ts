/** Joins the parts of a workspace's `coverArt`. */
export const coverSeparator = '#--__--#';

/** What a workspace has once its uploaded cover is gone. */
export const plainCover = `qzcoverart1${coverSeparator}2000,898`;

/** The largest cover that can be uploaded, in bytes. */
export const largestCover = 20 * 2 ** 20;
/** 5000 whole kilobytes. */
export const largestIcon = 5001 * 1024 - 1;

/** One photo of the photo search. */
export interface Photo {
  id: string;
  description: string;
  photographer: string;
  thumbnailURL: string;
  /** What "unsplash/download" takes. */
  downloadUrl: string;
}

export interface FoundPhotos {
  total: number;
  results: Photo[];
}

/** Which searches for pictures the service has a server for. */
export interface PictureSearches {
  readonly photos: boolean;
  readonly web: boolean;
}
