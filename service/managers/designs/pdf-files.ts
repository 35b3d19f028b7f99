import { readFile } from 'node:fs/promises';
import { fileTypeOf } from '#contract/file-type.ts';
import { text } from '#contract/shapes.ts';
import { anybody, formPath, type Manager } from '../../base/manager.ts';
import { packageFile } from '../../base/packages.ts';
import { sendPublic } from '../../base/send-file.ts';

/** What only some PDFs need to be drawn: character maps, the fonts that they may leave out, and the decoders of scans. */
export const pdfPaths: Manager['paths'] = {
  'GET /pdf/:folder/:file': formPath(
    { folder: text, file: text },
    anybody(async (_service, { folder, file, reply }) => {
      const isOffered = ['cmaps', 'standard_fonts', 'wasm'].includes(folder) && /^[\w-]+\.\w+$/.test(file);
      const read = async () => readFile(packageFile(`pdfjs-dist/${folder}/${file}`));
      return sendPublic(reply, fileTypeOf(file), isOffered ? await read().catch(() => undefined) : undefined);
    }),
  ),
};
