/*
 * Builds the controls for chosen videos: a size button in the settings panel and, in the quick
 * toolbar, a play button beside it. Both classes read the first two components just to tell one
 * video from several, and offer nothing for several.
 */
import { toolButton } from '../../../../common/widgets/controls.ts';
import { PowerUpPanel, PowerUpToolbar } from '../base/PowerUpToolbar.ts';
import { sizeButton } from '../design/panels.ts';
import type { QZ_VideoMaker_ID } from './QZ_VideoMaker_ID.ts';

/** It stands in the toolbar of the stage, too. */
export const playButton = (video: QZ_VideoMaker_ID): unknown => {
  const { playing } = video.player;
  return toolButton(playing ? 'Pause' : 'Play', playing ? 'player-pause-filled' : 'player-play-filled', () => video.togglePlaying());
};

export class QZ_VideoMaker_IDSettings extends PowerUpPanel<QZ_VideoMaker_ID> {
  override controls() {
    const [video, other] = this.components;
    return [video && !other ? sizeButton(video, 'qz-btn is-wide') : ''];
  }
}

export class QZ_VideoMaker_IDQuickSettings extends PowerUpToolbar<QZ_VideoMaker_ID> {
  override controls() {
    const [video, other] = this.components;
    if (!video || other) return [''];
    // Playing needs a page and a video not in use; otherwise an empty entry takes the button's
    // place.
    return [sizeButton(video, 'qz-btn is-plain'), video.page && !video.presence.isInUse ? playButton(video) : ''];
  }
}
