export type Formats = Record<string, unknown>;

/** A stored rich text is a list of these. A line feed ends a line, and carries the formats of that line. */
export interface Op {
  insert: string | Formats;
  attributes?: Formats;
}

/** Neighbouring texts of the same formats become one. */
export function joinOps(ops: readonly Op[]): Op[] {
  const joined: Op[] = [];
  for (const { insert, attributes } of ops) {
    const op = attributes && Object.keys(attributes).length > 0 ? { insert, attributes } : { insert };
    const last = joined.at(-1);
    const isSame = JSON.stringify(last?.attributes) === JSON.stringify(op.attributes);
    if (isSame && typeof last?.insert === 'string' && typeof insert === 'string') last.insert += insert;
    else if (insert) joined.push(op);
  }
  return joined;
}

/** A stored document: its content as a list of operations, for previews also as HTML. What else it holds is written back. */
export interface DocumentText {
  title?: string;
  blocks?: { quilljs_editor?: string; quilljs_html?: string }[];
}

/** Reads the stored text of a document. Throws for any other text, so that no save replaces it. */
export function readRichText(text: string): { pdoc: DocumentText; ops: Op[] } {
  const pdoc: DocumentText = text ? JSON.parse(text) : {};
  return { pdoc, ops: opsOf(pdoc) };
}

export function opsOf(pdoc: DocumentText): Op[] {
  const { ops = [] } = JSON.parse(pdoc.blocks?.[0]?.quilljs_editor || '{}');
  if (!Array.isArray(ops)) throw new TypeError('This is no document');
  return ops;
}

/** The same document with another content. */
export function withOps<Document extends DocumentText>(pdoc: Document, ops: readonly Op[], html?: string): Document {
  const [first, ...others] = pdoc.blocks ?? [];
  const block = { ...first, quilljs_editor: JSON.stringify({ ops }), ...(html !== undefined && { quilljs_html: html }) };
  return { ...pdoc, blocks: [block, ...others] };
}
