/*
 * Writes a document with its ops and HTML as one JSON string, and passes on the reader and
 * compression helpers.
 */
import { type DocumentText, type Op, withOps } from '#contract/powerups/rich-text.ts';

export const writeDocument = (pdoc: DocumentText, ops: readonly Op[], html: string): string => JSON.stringify(withOps(pdoc, ops, html));

export { compress, decompressedText } from '#common/utils/compressed.ts';
export { type DocumentText, type Op, readRichText } from '#contract/powerups/rich-text.ts';
