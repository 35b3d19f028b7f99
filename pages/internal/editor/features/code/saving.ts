/*
 * Carries a code file out of the editor: as a download, into Visual Studio Code, into the system
 * browser or onto the clipboard. The text is handed in beside the file record, whose metadata is
 * JSON text that gives the code type and the pictures.
 */
import { fetchFile } from '#common/media/picture-address.ts';
import { shell } from '#common/shell.ts';
import { downloadWithNotice } from '#common/utils/download.ts';
import { sanitizeFilename } from '#common/utils/file-name.ts';
import { copyText } from '#common/widgets/copy-text.ts';
import { alert } from '#common/widgets/questions.ts';
import { codeTypeOf } from '#contract/code-types.ts';
import type { CodeFileRecord, CodeMetadata } from '#contract/records/CodeFileRecord.ts';
import { previewAddress } from './preview.ts';

/**
 * A format without an entry here is downloaded as plain text.
 */
const types: Readonly<Record<string, string>> = {
  html: 'text/html',
  jsx: 'application/javascript',
  json: 'application/json',
  css: 'text/css',
};

type File = Pick<CodeFileRecord, 'name' | 'metadata'>;

const nameOf = ({ name, metadata }: File) => {
  const { convertType }: CodeMetadata = JSON.parse(metadata);
  const { format } = codeTypeOf(convertType);
  return { base: sanitizeFilename(name, 'Code file'), format };
};

/** Pictures of the project need a login where they lie, so they go along: such a file is an archive. */
export async function downloadCode(file: File, code: string): Promise<void> {
  const { base, format } = nameOf(file);
  const { pictures = {} }: CodeMetadata = JSON.parse(file.metadata);
  // A picture whose name no longer occurs in the code is left out, so code without pictures is
  // saved as a single file.
  const used = Object.entries(pictures).filter(([name]) => code.includes(name));
  if (used.length === 0) return downloadWithNotice(new Blob([code], { type: types[format] ?? 'text/plain' }), `${base}.${format}`);
  // The results keep the order of `used`, which lets the next line pair them by index. One picture
  // that fails rejects the whole download, and no partial archive is saved.
  const [{ strToU8, zipSync }, ...contents] = await Promise.all([import('fflate'), ...used.map(([, address]) => readPicture(address))]);
  // The names serve as paths in the archive, so a relative address such as `images/picture-1.png`
  // in the code finds its picture after unpacking.
  const files = Object.fromEntries(used.map(([name], index) => [name, contents[index] ?? new Uint8Array()]));
  const archive = zipSync({ [`${base}.${format}`]: strToU8(code), ...files });
  downloadWithNotice(new Blob([archive], { type: 'application/zip' }), `${base}.zip`);
}

async function readPicture(address: string): Promise<Uint8Array> {
  const reply = await fetchFile(address);
  // Without this check the body of an error reply would be packed as if it were the picture.
  if (!reply.ok) throw new Error('A picture of this page could not be fetched. Try again.');
  return new Uint8Array(await reply.arrayBuffer());
}

/** Saves the code where the user says, and opens it there in Visual Studio Code. */
export async function openInVSCode(file: File, code: string): Promise<void> {
  const { base, format } = nameOf(file);
  const filters = [{ name: `.${format}`, extensions: [format] }];
  const path = await shell.showSaveDialog({ title: 'Open in Visual Studio Code', defaultPath: `${base}.${format}`, filters });
  // No path means that no place was chosen, and nothing is written.
  if (!path) return;
  // The file has to be written before it is opened by its path.
  await shell.saveExport(path, new TextEncoder().encode(code));
  await shell.openInVSCode(path);
}

export async function openInBrowser({ metadata }: File, code: string): Promise<void> {
  const address = await previewAddress(code, JSON.parse(metadata));
  if (!(await shell.openInSystemBrowser(address))) await alert('Popup blocked! Please allow popups for this site.');
}

/**
 * Takes the file merely to have the same parameters as the other actions.
 */
export const copyCode = (_file: File, code: string): Promise<void> => copyText(code, 'Code copied');
