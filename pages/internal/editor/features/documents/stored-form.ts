import type { Op } from '../../components/powerups/writing/rich-text/ops.ts';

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

export { compress, textOf } from '../../../common/utils/compressed.ts';
