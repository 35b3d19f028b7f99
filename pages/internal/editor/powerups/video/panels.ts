/*
 * Builds the controls for selected videos and the fields that a prompt sends along. What the user
 * picks beside the prompt, sound or an example, is kept in the toolbar instance and read again
 * when the request is put together. The format of an example lasts only until another video comes
 * first in the selection or the toolbar closes, so that it can't shape a different video.
 */
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { toggleButton, toolButton } from '#common/widgets/controls.ts';
import type { SizePreset } from '#contract/powerups/design.ts';
import type { Owner } from '#editor/model/PropertyStore.ts';
import { PowerUpPanel, PowerUpToolbar } from '../base/PowerUpToolbar.ts';
import { type Examples, examplesTool, sizeButton } from '../design/panels.ts';
import type { QZ_VideoMaker_ID } from './QZ_VideoMaker_ID.ts';

/** The button that plays and pauses the video. It stands in the toolbar of the stage, too. */
export const playButton = (video: QZ_VideoMaker_ID): unknown => {
  // Label, icon and state are read from the player at the moment of drawing, so the button has to
  // be drawn again when playing starts or stops.
  const { playing } = video.player;
  return toolButton(playing ? 'Pause' : 'Play', playing ? 'player-pause-filled' : 'player-play-filled', () => video.togglePlaying());
};

export class QZ_VideoMaker_IDSettings extends PowerUpPanel<QZ_VideoMaker_ID> {
  override controls() {
    // A second component means that several videos are selected, and then there is no size button.
    const [video, other] = this.components;
    return [video && !other ? sizeButton(video, 'qz-btn is-wide') : ''];
  }
}

const examples: Examples = [
  ['Invitation', 'Half a minute that invites to our school fair: games, cake and a raffle', 'video-wide'],
  ['Post about an offer', 'A short post: 20 % off all bicycles until Sunday', 'video-square'],
  ['Story', 'A story of 15 seconds that thanks our first 1,000 customers', 'video-story'],
  ['How something is done', 'Explain in four scenes how to plant a tree', 'video-wide'],
  ['News for the team', 'Our new office opens on Monday: where it is, what is there, and when we meet', 'video-wide'],
];

export class QZ_VideoMaker_IDQuickSettings extends PowerUpToolbar<QZ_VideoMaker_ID> {
  /** The lines are read aloud, and there is music. */
  private enableSound = true;
  /** The format of the example that was taken, for a video that has no size yet. */
  private examplePreset: SizePreset | undefined;

  override controls() {
    const [video, other] = this.components;
    if (!video || other) return [''];
    // Playing needs a scene, and the button also goes while the presence is in use.
    return [sizeButton(video, 'qz-btn is-plain'), video.page && !video.presence.isInUse ? playButton(video) : ''];
  }

  protected override promptOptions(isNew: boolean): unknown {
    // Drawing at once lets the toggle show its new value.
    const write = (enableSound: boolean) => {
      this.enableSound = enableSound;
      this.renderNow();
    };
    // An example without a format clears that of an earlier one, since the field is overwritten
    // either way.
    const take = (words: string, format: SizePreset | undefined) => {
      this.examplePreset = format;
      this.suggest(words);
    };
    return [
      isNew ? examplesTool(examples, take) : '',
      this.canIllustrate ? this.imagesToggle() : '',
      // A local file has nobody who would make them.
      qz_main.FILEMODE ? '' : toggleButton('Voice and music', { value: this.enableSound, write }, 'volume'),
    ];
  }

  protected override requestFields(prompt: string, isConversion: boolean): object {
    const { examplePreset, enableSound, components } = this;
    // A conversion sends the inherited fields alone, without choices about images, sound or size.
    if (isConversion) return super.requestFields(prompt, isConversion);
    // The format counts only while the first component has no page; a video that has scenes keeps
    // its size.
    const size = examplePreset && !components[0]?.page ? { page: { w: examplePreset.w, h: examplePreset.h } } : {};
    // The images toggle is hidden when the toolbar can't illustrate, so its value must not count
    // then.
    const enableImages = this.enableImages && this.canIllustrate;
    // The own fields are spread last and win over inherited ones of the same name.
    return { ...super.requestFields(prompt, isConversion), enableImages, enableSound, ...size };
  }

  protected override askForWords(): void {
    display_ActionIndicator('Describe the video first');
  }

  override show(items: readonly Owner[]): void {
    // Showing the same video again keeps the format. The comparison stands before super.show,
    // while this.items is still what was shown before.
    if (items[0] !== this.items[0]) this.examplePreset = undefined;
    super.show(items);
  }

  override close(): void {
    this.examplePreset = undefined;
    super.close();
  }
}
