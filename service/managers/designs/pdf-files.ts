import { readFile } from 'node:fs/promises';
import { extname } from 'node:path';
import { text } from '#contract/shapes.ts';
import { anybody, form, type Manager } from '../../base/manager.ts';
import { packageFile } from '../../base/packages.ts';
import { sendPublic } from '../../base/send-file.ts';

const types: Record<string, string> = { '.js': 'text/javascript', '.wasm': 'application/wasm' };

/** What only some PDFs need to be drawn: character maps, the fonts that they may leave out, and the decoders of scans. */
export const pdfPaths: Manager['paths'] = {
  'GET /pdf/:folder/:file': form(
    { folder: text, file: text },
    anybody(async (_service, { folder, file, reply }) => {
      const isOffered = ['cmaps', 'standard_fonts', 'wasm'].includes(folder) && /^[\w-]+\.\w+$/.test(file);
      const read = async () => readFile(packageFile(`pdfjs-dist/${folder}/${file}`));
      return sendPublic(
        reply,
        types[extname(file)] ?? 'application/octet-stream',
        isOffered ? await read().catch(() => undefined) : undefined,
      );
    }),
  ),
};
