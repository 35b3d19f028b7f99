/** How a kind writes its document into the one text that is stored. */
export interface DocumentForm {
  /** Throws when the text is none of this form. */
  read(text: string): unknown;
  write(document: unknown): string;
}

/** What most kinds store. One that has no document yet has an empty one. Windows of older versions may have left the JSON as it is. */
export const encodedJSON: DocumentForm = {
  read: (text) => (text ? JSON.parse(text.startsWith('{') ? text : decodeURIComponent(text)) : {}),
  write: (document) => encodeURIComponent(JSON.stringify(document)),
};

export const plainJSON: DocumentForm = {
  read: (text) => (text ? JSON.parse(text) : {}),
  write: (document) => JSON.stringify(document),
};

export const { read: decodeDocument, write: encodeDocument } = encodedJSON;

/** A text as it stands. Its document is a record all the same, so that a change can write to it. */
export interface TextDocument {
  text: string;
}

export const plainTextForm: DocumentForm = {
  read: (text): TextDocument => ({ text }),
  write: (document) => (document as TextDocument).text,
};

/** What can be done to a document, by name. Each function changes the document that it is given, and may answer something. */
export type DocumentChanges<Document> = Readonly<Record<string, (document: Document, fields: never) => unknown>>;

/** What is handed to one of them besides the document. */
export type FieldsOf<Change> = Change extends (document: never, ...fields: infer Fields) => unknown ? Fields : never;
export type AnswerOf<Change> = Change extends (...all: never) => infer Answer ? Answer : never;
