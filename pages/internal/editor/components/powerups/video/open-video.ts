import type { DesignDocument } from '../../../../../../contract/powerups/design.ts';
import type { Stage } from '../../../../stage/Stage.ts';
import { openDesign } from '../design/open-design.ts';
import type { QZ_VideoMaker_ID } from './QZ_VideoMaker_ID.ts';
import { videoSections } from './sections.ts';
import { Timeline } from './Timeline.ts';
import { VideoTools } from './tools.ts';

/** Lets the user work inside a video: on a scene as on a design, with the timeline above the toolbar. */
export function openVideo(video: QZ_VideoMaker_ID): Stage<DesignDocument> {
  const timeline = new Timeline(video);
  video.timeline = timeline;
  video.sections = (selected) => videoSections(video, selected);
  // In focus mode they are the window's.
  const keys = (): Record<string, () => void> =>
    video.editor.focusMode ? {} : { ' ': () => video.togglePlaying(), Home: () => video.goToStart() };
  const stage = openDesign(video, new VideoTools(video), keys);
  stage.lifetime.addEventListener('abort', () => {
    if (video.timeline === timeline) video.timeline = undefined;
  });
  return stage;
}
