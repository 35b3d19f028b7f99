import { loadPicture } from '#common/media/picture-address.ts';
import { QZ_Permission } from '#common/QZ_Permission.ts';
import type { BoardAnswers } from '#contract/powerups/artifact/board-calls.ts';
import { kindTitleOf, writtenText } from '#editor/components/base/layers.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import type { Operation, QZ_ArtifactBoard } from './ArtifactBoard.ts';
import { cleanText, referenceTo } from './clean.ts';
import type { NaturalSize } from './natural-size.ts';
import { Refused } from './Refused.ts';

/** The limits of a picture that an application sends: letters of its base64 text, and pixels of either side. */
export const MAX_UPLOAD_CHARS = 14_000_000;
export const MAX_IMAGE_SIDE = 8192;
/** How long the picture of an item may take, in milliseconds. */
const patience = 120_000;

/** A picture of the application's becomes one of the project. */
export const upload: Operation<'upload'> = async (board, { base64, name }, gesture) => {
  if (qz_main.FILEMODE) throw new Refused('not-available');
  if (typeof base64 !== 'string' || base64 === '') throw new Refused('empty');
  if (base64.length > MAX_UPLOAD_CHARS) throw new Refused('too-large');
  mustAllow(board, 'canUploadImage');
  await board.permit('upload', gesture);
  const bytes = bytesOf(base64.replace(/^data:[^,]*,/, ''));
  return reencode(bytes)
    .then((picture) => store(board, picture, cleanText(name, 80) || 'picture'))
    .catch(failing('upload-failed'));
};

/** A picture of what an item shows becomes one of the project. Nothing is selected for it. */
export const render: Operation<'render'> = async (board, { cid }) => {
  const [, item] = board.mustLink(cid);
  board.mustWrite();
  if (qz_main.FILEMODE) throw new Refused('not-available');
  mustAllow(board, 'canUploadImage');
  mustAllow(board, 'canExportData');
  if (board.rendering) throw new Refused('busy');
  board.rendering = true;
  try {
    const bytes = await exportImage(board, item);
    return await store(board, await reencode(bytes), writtenText(item).trim() || kindTitleOf(item) || 'board item');
  } catch (error) {
    return failing('render-failed')(error);
  } finally {
    board.rendering = false;
  }
};

/** The picture that the export of a selection draws. */
async function exportImage({ editor }: QZ_ArtifactBoard, item: QZ_Component): Promise<Uint8Array<ArrayBuffer>> {
  const exports = await editor.use('exportController');
  if (!exports) throw new Refused('not-available');
  const late = new Promise<never>((_, reject) => setTimeout(() => reject(new Refused('timeout')), patience));
  const drawn = await Promise.race([exports.drawItems([item]), late]);
  const picture = typeof drawn === 'string' ? await fetchPicture(drawn) : drawn;
  return new Uint8Array(await picture.arrayBuffer());
}

async function fetchPicture(address: string): Promise<Blob> {
  const reply = await fetch(address, { credentials: 'omit' });
  if (!reply.ok) throw new Error(`The picture cannot be fetched: ${reply.status}`);
  return reply.blob();
}

const signatures = [
  ['image/png', 0, [0x89, 0x50, 0x4e, 0x47]],
  ['image/jpeg', 0, [0xff, 0xd8, 0xff]],
  ['image/gif', 0, [0x47, 0x49, 0x46, 0x38]],
  ['image/webp', 8, [0x57, 0x45, 0x42, 0x50]],
] as const;

/** The type of a picture by how it begins; nothing for any other file. */
function sniff(bytes: Uint8Array): string | undefined {
  const begins = (at: number, expected: readonly number[]) => expected.every((byte, index) => bytes[at + index] === byte);
  const [type] = signatures.find(([, at, expected]) => begins(at, expected)) ?? [];
  return type === 'image/webp' && !begins(0, [0x52, 0x49, 0x46, 0x46]) ? undefined : type;
}

/** Whatever came becomes a PNG of its first frame, with nothing in it but what it shows. */
async function reencode(bytes: Uint8Array<ArrayBuffer>): Promise<Picture> {
  const type = sniff(bytes);
  if (!type) throw new Error('This is no picture.');
  const address = URL.createObjectURL(new Blob([bytes], { type }));
  try {
    const picture = await loadPicture(address, null);
    const { naturalWidth: width, naturalHeight: height } = picture;
    if (Math.min(width, height) === 0 || Math.max(width, height) > MAX_IMAGE_SIDE) throw new Error('The picture is too large.');
    const canvas = new OffscreenCanvas(width, height);
    canvas.getContext('2d')?.drawImage(picture, 0, 0);
    return { file: await canvas.convertToBlob({ type: 'image/png' }), width, height };
  } finally {
    URL.revokeObjectURL(address);
  }
}

interface Picture extends NaturalSize {
  readonly file: Blob;
}

async function store({ editor }: QZ_ArtifactBoard, { file, width, height }: Picture, name: string): Promise<BoardAnswers['upload']> {
  const library = await editor.use('imageController');
  if (!library) throw new Refused('not-available');
  const kept =
    name
      .replaceAll(/[^\w .()-]/g, '')
      .trim()
      .slice(0, 60) || 'picture';
  const { image } = await library.storeBeside(new File([file], `${kept}.png`, { type: 'image/png' }));
  return { url: referenceTo(image.id), width, height };
}

/** The owner of the project may have kept this from its editors. */
export function mustAllow({ editor }: QZ_ArtifactBoard, permission: 'canUploadImage' | 'canExportData'): void {
  if (QZ_Permission.deny(editor.projectObj, permission)) throw new Refused('not-allowed');
}

function failing(word: string): (error: unknown) => never {
  return (error) => {
    if (error instanceof Refused) throw error;
    console.warn(error);
    throw new Refused(word);
  };
}

function bytesOf(base64: string): Uint8Array<ArrayBuffer> {
  try {
    return Uint8Array.fromBase64(base64);
  } catch {
    throw new Refused('bad-data');
  }
}
