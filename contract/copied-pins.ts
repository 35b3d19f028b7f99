/** What the text of a copy says of the comments or reactions of a pin. */
interface CopiedPin {
  readonly cid: string | undefined;
  /** Of its entries. */
  readonly ids: readonly string[];
  /** One of them has a recording. */
  readonly isRecorded: boolean;
}

const pinText = /<property name="(?:comment|reaction)Json"[^<]*/g;
/** A text with characters that no XML may hold is written with a backslash before each quote. */
const ownId = /&quot;(c?id)\\?&quot;:\\?&quot;([\w-]+)\\?&quot;/g;
const duration = /&quot;duration\\?&quot;:/;

/** Finds them without reading the copy as a document: the service does so for whatever is pasted. */
export const pinsIn = (copy: string): CopiedPin[] =>
  Array.from(copy.matchAll(pinText), ([text]) => {
    const found = [...text.matchAll(ownId)];
    return {
      cid: found.find(([, name]) => name === 'cid')?.[2],
      ids: found.flatMap(([, name, id = '']) => (name === 'id' ? id : [])),
      isRecorded: duration.test(text),
    };
  });
