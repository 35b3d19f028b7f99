import { keyName } from '#common/utils/key-name.ts';
import type { DesignDocument } from '#contract/powerups/design.ts';
import type { Stage } from '#stage/Stage.ts';
import { openDesign } from '../design/open-design.ts';
import type { QZ_VideoMaker_ID } from './QZ_VideoMaker_ID.ts';
import { videoSections } from './sections.ts';
import { VideoTimeline } from './timeline/VideoTimeline.ts';
import { VideoTools } from './tools.ts';

/** The keys that a stage has for what is selected. */
const editingKeys = /^(?:Ctrl\+)?(?:Alt\+)?(?:Shift\+)?(?:Arrow\w+|Enter|Delete|Backspace|Escape)$|^Ctrl\+(?:Shift\+)?[adghlvx]$/;

/** Lets the user work inside a video: on a scene as on a design, with the timeline above the toolbar. */
export function openVideo(video: QZ_VideoMaker_ID): Stage<DesignDocument> {
  const timeline = new VideoTimeline(video);
  video.timeline = timeline;
  video.sections = (selected) => videoSections(video, selected);
  const stage = openDesign(video, new VideoTools(video));
  guardSelection(video, stage);
  stage.lifetime.addEventListener('abort', () => {
    if (video.timeline === timeline) video.timeline = undefined;
  });
  return stage;
}

/** What is selected does not show during a preview, so a key that would change it only brings it back. */
function guardSelection({ player }: QZ_VideoMaker_ID, { element, lifetime }: Stage<DesignDocument>): void {
  const options = { capture: true, signal: lifetime };
  // The stage has the keys also after a click on a button, until somebody goes on by Tab.
  let isPointing = true;
  const guard = (event: KeyboardEvent) => {
    const { target, key } = event;
    if (key === 'Tab') isPointing = false;
    const isClicked = isPointing && target instanceof HTMLButtonElement && !target.closest('[popover], dialog');
    const isForStage = isClicked || target === element || target === document.body;
    if (!player.isOn || !isForStage || !editingKeys.test(keyName(event))) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    player.leave();
  };
  addEventListener('pointerdown', () => (isPointing = true), options);
  addEventListener('keydown', guard, options);
}
