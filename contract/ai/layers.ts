/** A part of a picture, which lies in the library of the project. */
export interface PictureLayer {
  readonly imageID: string;
  readonly name: string;
  /** The position in the whole picture. */
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

/** What a picture consists of, from back to front. */
export interface SplitPicture {
  readonly width: number;
  readonly height: number;
  readonly layers: readonly PictureLayer[];
}
