/** Saved pages of a project of the service. */
export interface PictureRequest {
  project: string;
  company: string;
  /** The eids of the pages. */
  pages: string[];
}

export interface PictureOperations {
  /** Has the service get new pictures of these pages, soon and out of sight; `pictures-taken` tells when. */
  requestPictures(request: PictureRequest): Promise<void>;
  /** The window that takes them waits for its next task; undefined when it is no longer needed. */
  nextPictureRequest(): Promise<PictureRequest | undefined>;
  reportPictures(taken: PictureRequest): Promise<void>;
}
