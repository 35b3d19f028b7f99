/** The document of a project. `compressedData` is its text as UTF-8, compressed by gzip, in Base64; `data` is then empty. */
export interface DocumentRecord {
  id: string;
  projectid: string;
  clientid: string;
  data: string;
  compressedData: string;
  createDate: Date;
  updateDate: Date;
  creator: string | null;
  /** An addition: how often it was saved. */
  version?: number;
}

/** A document that others can start from. Those that are `approved` come with the service. */
export interface TemplateRecord {
  id: string;
  title: string;
  tags: string;
  clientid: string;
  creator: string | null;
  approved: boolean;
}

/** The largest document, in bytes before it is compressed. */
export const largestDocument = 16 * 2 ** 20;
