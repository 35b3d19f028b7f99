import type { QZ_Image } from '#common/records/QZ_Image.ts';
import type { QZ_VideoMaker_ID } from './QZ_VideoMaker_ID.ts';

/** Asks for a file of the project's library, and goes on inside the video. A local file reaches none that lasts as long as the video. */
export async function pickFile(video: QZ_VideoMaker_ID, title: string, kind: 'audio' | 'video'): Promise<QZ_Image | undefined> {
  const { editor, isReadonly, presence } = video;
  if (isReadonly || qz_main.FILEMODE) return undefined;
  if (editor.focusMode) editor.exitFocusMode();
  const file = await (await editor.use('imageController'))?.pick(title, kind);
  if (file) presence.enter();
  return file;
}
