/*
 * Supplies what a video adds to the tools of a design: playing, the timeline, animation, AI
 * pictures and the actions on the scene that shows. VideoTools keeps whether the timeline is open;
 * its toggle sets that and redraws, while strip() adjusts it to focus mode and hands out the
 * element. sceneItems and sceneButtons offer the same five actions under the same conditions, one
 * as menu entries that can be disabled, the other as buttons that are left out.
 */
import { html, nothing } from 'lit';
import { toggleButton, toolButton } from '#common/widgets/controls.ts';
import type { MenuItem } from '#common/widgets/menu.ts';
import { pageRoom } from '#contract/powerups/design.ts';
import { DesignTools } from '../design/tools.ts';
import { playButton } from './panels.ts';
import type { QZ_VideoMaker_ID } from './QZ_VideoMaker_ID.ts';

/** What a video brings into the parts around its stage, besides what designs do. */
export class VideoTools extends DesignTools {
  override readonly label = 'Video tools';
  private hasTimeline = true;
  /** Focus mode begins with nothing over the drawing. */
  private wasFocused: boolean;

  constructor(private readonly video: QZ_VideoMaker_ID) {
    super(video);
    // strip() reacts to a change of focus mode alone, so the mode at the beginning has to be noted
    // here and the timeline set to match it.
    this.wasFocused = video.editor.focusMode;
    this.hasTimeline = !this.wasFocused;
  }

  protected override pages(): unknown {
    const write = (isOn: boolean) => {
      this.hasTimeline = isOn;
      this.stage?.redraw();
    };
    const { video } = this;
    // A local file reaches no library of the service.
    const fromService = [
      toolButton('Recording from a file', 'video', () => void video.recordings.pick()),
      toolButton('Make with AI', 'sparkles', () => void video.orders.open('image')),
    ];
    const timeline = toggleButton('Timeline', { value: this.hasTimeline, write }, 'keyframes');
    return [qz_main.FILEMODE ? nothing : fromService, playButton(video), timeline];
  }

  strip(): HTMLElement | undefined {
    const { editor, timeline } = this.video;
    // Entering focus mode closes the timeline and leaving it opens it again. While the mode stays
    // the same, the user's own toggle holds, which is why the old mode is compared before it is
    // overwritten.
    if (editor.focusMode !== this.wasFocused) this.hasTimeline = !editor.focusMode;
    this.wasFocused = editor.focusMode;
    timeline?.followSelection();
    return this.hasTimeline ? timeline?.element : undefined;
  }

  get isAway(): boolean {
    return this.video.player.isOn;
  }

  override selectionTools(): unknown[] {
    const { stage, selected } = this;
    const isMoving = selected.some(({ anim }) => anim);
    const animation = toggleButton('Animation', { value: isMoving, write: () => stage?.toggleProperties() }, 'transition-right');
    // Inserted after the first inherited tool, in a copy, so the array from the base class stays
    // as it was.
    return super.selectionTools().toSpliced(1, 0, animation, this.makingTools());
  }

  /** The tools that make a new picture, or a video, of a single selected one. */
  private makingTools(): unknown {
    const [only, other] = this.selected;
    // Holds for exactly one unlocked picture: an empty selection fails at the type, a second
    // element at "other". A picture without a source still gets the first tool, but there is
    // nothing to animate.
    if (only?.type !== 'image' || other || only.lock || qz_main.FILEMODE) return nothing;
    const { orders } = this.video;
    return [
      toolButton('New picture with AI', 'sparkles', () => void orders.open('image', only.id)),
      only.src ? toolButton('Animate this picture with AI', 'movie', () => void orders.open('video', only.id)) : nothing,
    ];
  }

  protected override pageItems(): MenuItem[] {
    return sceneItems(this.video);
  }
}

/** What can be done to the scene that shows. */
export function sceneItems(video: QZ_VideoMaker_ID): MenuItem[] {
  const { document } = video;
  if (!document) return [];
  const { pages, page } = document;
  // Adding and duplicating both need room for one more scene, so they share this condition.
  const isFull = !pageRoom(document);
  return [
    { label: 'Add scene', disabled: isFull, run: () => video.addPage() },
    { label: 'Duplicate scene', disabled: isFull, run: () => video.addPage(true) },
    { label: 'Move earlier', disabled: page === 0, run: () => video.moveScene(-1) },
    { label: 'Move later', disabled: page === pages.length - 1, run: () => video.moveScene(1) },
    'line',
    { label: 'Delete scene', danger: true, disabled: pages.length < 2, run: () => video.deletePage() },
  ];
}

/** What can be done to the scene, as buttons in its properties. */
export function sceneButtons(video: QZ_VideoMaker_ID): unknown {
  const { document } = video;
  if (!document) return nothing;
  // Here page is an index from 0: with three scenes, index 2 cannot move later and index 0 cannot
  // move earlier.
  const { pages, page } = document;
  const button = (label: string, icon: Parameters<typeof toolButton>[1], isOffered: boolean, run: () => void) =>
    isOffered ? toolButton(label, icon, run) : nothing;
  return html`<div class="qz-line is-wide">
    ${button('Add scene', 'plus', pageRoom(document), () => video.addPage())}
    ${button('Duplicate scene', 'copy', pageRoom(document), () => video.addPage(true))}
    ${button('Move earlier', 'chevron-left', page > 0, () => video.moveScene(-1))}
    ${button('Move later', 'chevron-right', page < pages.length - 1, () => video.moveScene(1))}
    ${button('Delete scene', 'trash', pages.length > 1, () => video.deletePage())}
  </div>`;
}
