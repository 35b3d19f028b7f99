import { type DocumentText, joinOps, type Op, opsOf, withOps } from './rich-text.ts';

/** Colours and corners that the next badge or button takes. */
export interface Remembered {
  numbering_bgcolor?: string;
  numbering_txtcolor?: string;
  button_bgcolor?: string;
  button_txtcolor?: string;
  button_bordercolor?: string;
  button_radius?: number;
}

/** What a document component stores. */
export interface WrittenDocument extends DocumentText {
  /** The tone in which the AI rewrites parts of it. */
  aitone?: string;
  remData?: Remembered;
}

export function readWritten(value: unknown): WrittenDocument {
  const document = Object(value) as WrittenDocument;
  opsOf(document);
  return document;
}

/** What can be done to a document. Whoever writes in it does so in an editor, by `settext`. */
export const writtenDocumentChanges = {
  settext(document: WrittenDocument, { ops }: { ops: readonly Op[] }): void {
    Object.assign(document, withOps(document, ops));
  },

  /** Puts more behind what is there. */
  addtext(document: WrittenDocument, { ops }: { ops: readonly Op[] }): void {
    const present = opsOf(document);
    const last = present.at(-1)?.insert;
    const isEnded = present.length === 0 || (typeof last === 'string' ? last.endsWith('\n') : false);
    writtenDocumentChanges.settext(document, { ops: joinOps([...present, ...(isEnded ? [] : [{ insert: '\n' }]), ...ops]) });
  },

  remember(document: WrittenDocument, values: Remembered): void {
    document.remData = { ...document.remData, ...values };
  },

  setaitone(document: WrittenDocument, { tone }: { tone: string }): void {
    document.aitone = tone;
  },
};
