import type { Op } from './ops.ts';

/** The text of a document: its content as a list of operations and, for previews, as HTML. What else it holds is written back. */
export interface DocumentText {
  title?: string;
  blocks?: { quilljs_editor?: string; quilljs_html?: string }[];
}

/** Throws for a text that is no document, so that no save replaces it. */
export function readDocument(text: string): { pdoc: DocumentText; ops: Op[] } {
  const pdoc: DocumentText = text ? JSON.parse(text) : {};
  const { ops = [] } = JSON.parse(pdoc.blocks?.[0]?.quilljs_editor || '{}');
  if (!Array.isArray(ops)) throw new TypeError('This is no document');
  return { pdoc, ops };
}

export function writeDocument(pdoc: DocumentText, ops: readonly Op[], html: string): string {
  const [first, ...others] = pdoc.blocks ?? [];
  return JSON.stringify({ ...pdoc, blocks: [{ ...first, quilljs_editor: JSON.stringify({ ops }), quilljs_html: html }, ...others] });
}

/** UTF-8, gzip, Base64. */
export async function compress(text: string): Promise<string> {
  const bytes = await new Response(new Blob([text]).stream().pipeThrough(new CompressionStream('gzip'))).arrayBuffer();
  return btoa(Array.from(new Uint8Array(bytes), (byte) => String.fromCharCode(byte)).join(''));
}

export async function textOf({ data, compressedData }: { data?: string | null; compressedData?: string | null }): Promise<string> {
  if (data || !compressedData) return data ?? '';
  const bytes = Uint8Array.from(atob(compressedData), (letter) => letter.charCodeAt(0));
  return new Response(new Blob([bytes]).stream().pipeThrough(new DecompressionStream('gzip'))).text();
}
