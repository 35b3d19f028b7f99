/** A file of generated code. Its text is fetched by itself. */
export interface CodeFileRecord {
  readonly id: string;
  readonly name: string;
  /** Another one for each time that the code was written. */
  readonly revid: string;
  readonly createDate: Date;
  readonly updateDate: Date;
  readonly creator: string;
  readonly importtype: 'fullpage' | 'partpage';
  readonly pageid: string | null;
  readonly clientid: string;
  readonly projectid: string;
  readonly generated: boolean;
  /** The JSON text of a `CodeMetadata`. A list of files leaves out what their code is written from. */
  readonly metadata: string;
}

/** What a file is made from, and what it is made into. */
export interface CodeMetadata {
  readonly convertType?: string;
  readonly version?: string | null;
  /** What its code is written in. */
  readonly extension?: string;
  readonly pagexml?: string;
  readonly pageimageurl?: string;
  readonly compxml?: string;
  readonly compimageurl?: string;
  readonly pageFonts?: readonly string[];
  /** What a model reads of the page: it is many times shorter than its XML. */
  readonly outline?: string;
  /** The pictures that the code may show, by the names that it has for them. */
  readonly pictures?: Readonly<Record<string, string>>;
}

/** How the files of a project are ordered. */
export interface CodeFilesRecord {
  readonly projectid: string;
  readonly clientid: string;
  /** JSON text: a list of `CodeEntry`. */
  readonly tree: string;
  /** What was last converted to. */
  readonly convertType: string | null;
  /** Goes up with every change. */
  readonly version: number;
}
