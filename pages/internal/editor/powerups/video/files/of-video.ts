import { display_ActionIndicator } from '#common/utils/notices.ts';
import type { DesignDocument } from '#contract/powerups/design.ts';
import type { TemplateMedia } from '#editor/canvas/project/frame-templates/FrameTemplates.ts';
import type { Looks } from '#editor/generating/looks.ts';
import { canPlaceFile, placeExportFile } from '../../design/files/of-design.ts';
import type { QZ_VideoMaker_ID } from '../QZ_VideoMaker_ID.ts';
import { VideoExportDialog } from './VideoExportDialog.ts';

/** In milliseconds, how long pictures of a video may take: those of a template, and those that an agent waits for. */
const [patience, agentPatience] = [300_000, 40_000];

/** What a template of this video shows. An encoder that hangs keeps nobody waiting. */
export async function templateMediaOf(document: DesignDocument | undefined, progress: (share: number) => void): Promise<TemplateMedia> {
  const { templateMedia } = await import('./template-media.ts');
  return (
    (await inTime(patience, (signal) => templateMedia(document, progress, signal))) ?? {
      error: 'Making the preview took too long. Try again.',
    }
  );
}

/** What an agent sees of a video; nothing where that cannot be drawn in time. */
export async function videoLooks(document: DesignDocument | undefined): Promise<Looks | undefined> {
  if (!document?.pages.length) return undefined;
  const { contactSheet } = await import('./contact-sheet.ts');
  const looks = await inTime(agentPatience, (signal) => contactSheet(document, signal)).catch(console.warn);
  return looks?.images.length ? looks : undefined;
}

/** Nothing for work that takes longer. */
async function inTime<Result>(time: number, work: (signal: AbortSignal) => Promise<Result>): Promise<Result | undefined> {
  const signal = AbortSignal.timeout(time);
  const late = new Promise<undefined>((resolve) => signal.addEventListener('abort', () => resolve(undefined)));
  const done = work(signal).catch((error) => {
    if (signal.aborted) return undefined;
    throw error;
  });
  return Promise.race([done, late]);
}

/** Opens the export of a video. People who may only look can do this too, as far as the owner lets anything be exported. */
export async function exportVideo(video: QZ_VideoMaker_ID): Promise<void> {
  const { editor, stage, player } = video;
  stage?.writing.end();
  const { document } = video;
  if (!document?.pages.length) {
    display_ActionIndicator('Pick a video size first');
    return;
  }
  const exports = await editor.use('exportController');
  if (!exports?.mayExport()) return;
  player.pause();
  const place = (file: File, signal: AbortSignal) => placeExportFile(video, { blob: file, name: file.name }, signal);
  await new VideoExportDialog({ document, title: video.getFrameTitle(), place, mayPlace: () => canPlaceFile(video) }).open();
}
