import type { IconName } from '../icons.ts';
import { boardPictureTypes, type PictureFile, pictureTypes } from './picture-file.ts';

type Named = Pick<File, 'name' | 'type'>;

interface Media {
  /** What a file dialog offers. */
  readonly accept: string;
  readonly icon: IconName;
  /** The kind of component that plays it, and its property that says where the file comes from. */
  readonly player: string;
  readonly sourceProperty: string;
}

export const media = {
  model: { accept: '.glb', icon: 'cube', player: 'QZ_3DModelViewer_ID', sourceProperty: 'modeltype' },
  video: { accept: 'video/webm,video/quicktime,video/mp4', icon: 'video', player: 'QZ_VideoPlayer_ID', sourceProperty: 'videotype' },
  audio: { accept: 'audio/mpeg', icon: 'music', player: 'QZ_AudioPlayer_ID', sourceProperty: 'audiotype' },
  pdf: { accept: 'application/pdf', icon: 'file-type-pdf', player: 'QZ_PDFViewer_ID', sourceProperty: 'pdftype' },
} satisfies Record<string, Media>;

/** The `type` of an entry of the library. Asked for, "file" stands for all of them. */
export type FileKind = 'image' | keyof typeof media | 'file';

export const mediaOf = (kind: string): Media | undefined => (Object.hasOwn(media, kind) ? media[kind as keyof typeof media] : undefined);

export const acceptOf = (kinds: readonly FileKind[], pictures = pictureTypes): string =>
  kinds.includes('file') ? '' : kinds.map((kind) => mediaOf(kind)?.accept ?? pictures.join()).join();

export function getMediaFileType({ name, type }: Named): 'model' | 'video' | 'audio' | undefined {
  if (/\.glb$/i.test(name) || type === 'model/gltf-binary') return 'model';
  return (['video', 'audio'] as const).find((kind) => media[kind].accept.split(',').includes(type));
}

/**
 * The extension under which a media file is uploaded; empty for other files. A QuickTime video that was converted no longer counts as one.
 */
export function getUploadedMediaExtension(file: Named): string {
  const kind = getMediaFileType(file);
  if (kind !== 'video') return kind ? { model: '.glb', audio: '.mp3' }[kind] : '';
  if (file.type === 'video/mp4') return '.mp4';
  return file.type === 'video/quicktime' ? '.mov' : '.webm';
}

export function fileKindOf(file: Named): FileKind {
  return getMediaFileType(file) ?? (boardPictureTypes.includes(file.type) ? 'image' : file.type === media.pdf.accept ? 'pdf' : 'file');
}

/** The reason why a library of these kinds refuses a file, as far as its type and size say. */
export function mediaRefusal(
  file: Named & Pick<File, 'size'>,
  isLocal: boolean,
  kinds: readonly FileKind[] = ['image'],
  pictures = pictureTypes,
): string | undefined {
  const kind = fileKindOf(file);
  const isTaken = kinds.includes(kind) && (kind !== 'image' || pictures.includes(file.type));
  if (!kinds.includes('file') && !isTaken) {
    const [only, other] = kinds;
    return `Only ${other ? 'these' : only} files are supported - ${kinds.map((kind) => formatNames[kind]).join(', ')}`;
  }
  return !isLocal && Math.floor(file.size / 1024) / 1000 > 50 ? 'File size cannot exceed 50 MB' : undefined;
}

const formatNames = { image: 'JPG, GIF, PNG, SVG, WEBP', model: 'GLB', video: 'MP4, WEBM, MOV', audio: 'MP3', pdf: 'PDF', file: '' };

/** The ending of a stored file's id. Of pictures only a vector one has an ending. */
export function endingOf(file: Named): string {
  const kind = fileKindOf(file);
  if (kind === 'image') return file.type.includes('svg') ? '.svg' : '';
  return kind === 'pdf' ? '.pdf' : getUploadedMediaExtension(file) || (/\.[a-z\d]{1,8}$/.exec(file.name.toLowerCase())?.[0] ?? '.bin');
}

/** A video that this machine can play has a size, and an early frame as its thumbnail. */
export async function readMediaFile(file: File): Promise<PictureFile> {
  const plain = { file, width: 0, height: 0, pointScale: 1 };
  return fileKindOf(file) === 'video' ? { ...plain, ...(await readFrame(file).catch(() => undefined)) } : plain;
}

/** In milliseconds: no upload waits longer for its thumbnail. */
const patience = 5000;
/** In pixels: a player shows it large until it is played. */
const posterSide = 1280;

async function readFrame(file: File): Promise<Pick<PictureFile, 'width' | 'height' | 'thumbnail'>> {
  const video = Object.assign(document.createElement('video'), { muted: true, src: URL.createObjectURL(file), currentTime: 0.1 });
  try {
    await new Promise((resolve, reject) => {
      Object.assign(video, { onseeked: resolve, onerror: reject });
      setTimeout(reject, patience);
    });
    const { videoWidth: width, videoHeight: height } = video;
    const scale = Math.min(1, posterSide / Math.max(width, height));
    const canvas = new OffscreenCanvas(Math.ceil(width * scale), Math.ceil(height * scale));
    canvas.getContext('2d')?.drawImage(video, 0, 0, canvas.width, canvas.height);
    return { width, height, thumbnail: await canvas.convertToBlob({ type: 'image/webp' }) };
  } finally {
    URL.revokeObjectURL(video.src);
  }
}
