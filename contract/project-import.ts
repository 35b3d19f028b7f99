import { z } from 'zod';
import { count, id, longText, text } from './shapes.ts';

const date = z.number();
/** Where the texts are long together, `compressedData` holds each in place of `data`: UTF-8, compressed by gzip, in Base64. */
const stored = { data: longText.default(''), compressedData: longText.optional() };
const page = z.object({ eid: id, name: longText, ...stored });
/** An entry of "symbols.json". */
const symbol = z.object({ id, name: longText, data: longText, thumbnail: longText });
export type FileSymbol = z.output<typeof symbol>;

/**
 * What a project file holds. It travels as JSON at the start of one upload, and the bytes of its `files` follow in their order:
 * so the service has the whole project or nothing of it.
 */
export const importedProject = z.object({
  data: longText,
  category: text,
  packOrder: longText,
  pages: z.array(page),
  trash: z.array(page),
  revisions: z.array(z.object({ id, pageid: id, note: longText, auto: z.boolean(), createDate: date, ...stored })),
  document: longText.optional(),
  symbols: z.array(symbol).optional(),
  /** The image library. */
  images: z.array(z.object({ id: text, name: longText, width: count, height: count, type: text })),
  files: z.array(z.object({ name: z.string().regex(/^images\/(thumbnails\/)?[\w-][\w.-]{0,200}$/), size: count })),
});
export type ImportedProject = z.output<typeof importedProject>;
