/*
 * Leads from the video to the export dialog, once there is something to export and the controller
 * allows it.
 */
import { display_ActionIndicator } from '../../../../../common/utils/notices.ts';
import { canPlaceFile, placeExportFile } from '../../design/files/of-design.ts';
import type { QZ_VideoMaker_ID } from '../QZ_VideoMaker_ID.ts';
import { VideoExportDialog } from './VideoExportDialog.ts';

/** Also for who may only look, as far as the owner lets anything be exported. */
export async function exportVideo(video: QZ_VideoMaker_ID): Promise<void> {
  const { editor, stage, player } = video;
  // Ends the writing before the document is read, so that the export starts from what was typed.
  stage?.writing.end();
  const { document } = video;
  if (!document?.pages.length) {
    display_ActionIndicator('Pick a video size first');
    return;
  }
  const exports = await editor.use('exportController');
  if (!exports?.mayExport()) return;
  // Only now, so a refused export leaves the video playing.
  player.pause();
  const place = (file: File, signal: AbortSignal) => placeExportFile(video, { blob: file, name: file.name }, signal);
  await new VideoExportDialog({ document, title: video.getFrameTitle(), place, mayPlace: () => canPlaceFile(video) }).open();
}
