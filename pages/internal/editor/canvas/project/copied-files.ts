import { QZ_Permission } from '#common/QZ_Permission.ts';
import { shell } from '#common/shell.ts';
import { pinsIn } from '#contract/copied-pins.ts';
import type { CopiedFile } from '#contract/main/files.ts';
import { hvoEscapeXMLText } from '#contract/markup.ts';
import { trackFileOf, withoutEnding } from '#contract/records/ImageRecord.ts';
import { mediaTypes, recordingFileOf, recordingOf } from '#contract/records/PinEntry.ts';
import type { ProjectFiles } from '../../store/ProjectFiles.ts';
import type { EditorController } from '../EditorController.ts';

// The service has no files of a local project: what is copied there takes them along through the main process.

/** The id here of each file that has come so, which a second paste need not store again. */
const pastedIds = new Map<string, string>();

const contentTypes: Record<string, string> = {
  svg: 'image/svg+xml',
  mp4: 'video/mp4',
  webm: 'video/webm',
  mov: 'video/quicktime',
  mp3: 'audio/mpeg',
  glb: 'model/gltf-binary',
  pdf: 'application/pdf',
};

/** Hands over the pictures, other files, fonts and recordings that a copy shows. */
export async function handOverFiles(from: ProjectFiles, copy: string): Promise<void> {
  const images = await from.list();
  const fonts = [...(qz_main.fontController?.customFonts.values() ?? [])];
  const files = [
    ...images.map(({ id, name, type }) => ({ id: id ?? '', name: name ?? '', type: type ?? '' })),
    ...images.filter(({ type }) => type === 'video').map(({ id }) => ({ id: trackFileOf(id ?? ''), name: id ?? '', type: 'track' })),
    ...fonts.map(({ id, filename }) => ({ id: id ?? '', name: filename ?? '', type: 'font' })),
    ...recordedComments(copy).flatMap((name) => mediaTypes.map((type) => ({ id: recordingFileOf(name, type), name, type: 'recording' }))),
  ];
  await from.handOver?.(files.filter((file) => isShown(file, copy)));
}

/** Makes those files part of the open project, and answers the copy with the ids that they have here. */
export async function takeCopiedFiles(editor: EditorController, copy: string): Promise<string> {
  const files = await copiedFilesFor(copy);
  if (files.length === 0) return copy;
  const [library, fonts] = await Promise.all([editor.use('imageController'), editor.use('fontController')]);
  const present = new Set((await editor.store?.files.list())?.map(({ id }) => id));
  const added = new Set<string>();
  let result = copy;
  for (const { id, name, type, bytes } of files) {
    if (type === 'font') {
      if (!fonts?.customFonts.has(name)) await fonts?.upload(new File([bytes], name));
      continue;
    }
    if (type === 'recording') {
      const recording = recordingOf(id);
      // The service refuses what somebody else has brought there already.
      if (recording) await editor.store?.files.addRecording(name, recording.type, new Blob([bytes])).catch(console.warn);
      continue;
    }
    if (type === 'track') {
      // The track of a recording bears its name and comes after it. The recording plays without it, too.
      if (added.has(name)) await editor.store?.files.addTrack(pastedIds.get(name) ?? name, new Blob([bytes])).catch(console.warn);
      continue;
    }
    if (!present.has(pastedIds.get(id) ?? id)) {
      if (QZ_Permission.deny(editor.projectObj, 'canUploadImage')) throw new Error('Its pictures may not be added here.');
      // A picture is decoded by its content, whatever its type says.
      const mediaType = contentTypes[id.split('.').at(-1) ?? ''] ?? (type === 'image' ? 'image/png' : '');
      const stored = await library?.addFiles([new File([bytes], name, { type: mediaType })], ['file'])[0];
      if (stored?.image.id) pastedIds.set(id, stored.image.id);
      added.add(id);
    }
    const here = pastedIds.get(id) ?? id;
    // The thumbnail and the track of a recording are called after it.
    for (const nameOf of [String, withoutEnding, trackFileOf])
      for (const mention of mentions) result = result.replaceAll(mention(nameOf(id)), mention(nameOf(here)));
  }
  return result;
}

/** Whether they come out of another project file, and not from the service. */
export const bringsRecordings = async (copy: string): Promise<boolean> =>
  (await copiedFilesFor(copy)).some(({ type }) => type === 'recording');

// A browser has no main process.
const copiedFilesFor = async (copy: string) => (await shell.readCopiedFiles().catch(() => [])).filter((file) => isShown(file, copy));

/**
 * The forms in which an id is found: as a property, in markdown, and in the document of a power-up, encoded or not, where it may end an
 * address.
 */
const mentions = [
  (id: string) => `>${id}<`,
  (id: string) => `](${id})`,
  (id: string) => `%22${id}%22`,
  (id: string) => `%2F${id}%22`,
  (id: string) => `&quot;${id}&quot;`,
  (id: string) => `/${id}&quot;`,
  // A document keeps its text as a text within its JSON.
  (id: string) => `&quot;${id}\\&quot;`,
  (id: string) => `/${id}\\&quot;`,
];

/** What a copy calls a file. The name of a font is written as its place asks for it. */
function namesOf({ id, name, type }: CopiedFile): readonly string[] {
  if (type === 'font') return [hvoEscapeXMLText(name), encodeURIComponent(name)];
  return [type === 'recording' ? name : id];
}

const isShown = (file: CopiedFile, copy: string) => namesOf(file).some((name) => mentions.some((mention) => copy.includes(mention(name))));

/** The comments in a copy that may have a recording, by their ids. */
export const recordedComments = (copy: string): string[] => pinsIn(copy).flatMap(({ isRecorded, ids }) => (isRecorded ? ids : []));
