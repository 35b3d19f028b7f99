/*
 * Lets one component fill the canvas and brings the earlier view back afterwards. On entering, it
 * notes scale and centre, marks the elements with classes and fits the view; all that undoes this
 * hangs on the abort of the signal from holdInFocus(). Meanwhile a follower fits the view again
 * after each change, or leaves the mode when the component is no longer on the editor's page. The
 * same class draws the toolbar and copies the link.
 */
import './focus.css';
import { html, nothing } from 'lit';
import { projectShareURL } from '#common/utils/addresses.ts';
import { getDockedBar } from '#common/utils/canvas-layout.ts';
import { copyToClipBoard4 } from '#common/utils/clipboard.ts';
import { focusedElement, isTextField } from '#common/utils/focus.ts';
import type { Point } from '#common/utils/geometry.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { focusCanvas } from '#common/widgets/canvas-focus.ts';
import { toolButton } from '#common/widgets/controls.ts';
import { alert } from '#common/widgets/questions.ts';
import { writeHash } from '#contract/address-hash.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { writeAddress } from '../../canvas/view/address.ts';
import { allowedScale } from '../../canvas/view/zoom.ts';
import { uprightBox } from '../../model/box-around.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import { followers, renderSoon } from '../../model/render-queue.ts';

/** Kept free around the component, in pixels; its bar stands above it. On a phone it has all the width. */
const [topBand, sideGutter, FOCUS_BOTTOM_GUTTER] = [60, 24, 24];

/**
 * Shows one component alone, `qz_main.focusController`. Its element stays where it is, so what runs in it goes on. A kind with
 * `startFocusMode` is given the whole room at its natural scale; any other is zoomed to fit.
 */
export class FocusController {
  /** The view that the user left for focus mode, while that lasts. */
  viewBefore: { readonly scale: number; readonly center: Point } | undefined;

  /**
   * The components whose elements were last given the class is-in-focus; show() needs them to take
   * it off again.
   */
  private shown: QZ_Component[] = [];

  constructor(private readonly editor: EditorController) {}

  enter(component: QZ_Component): void {
    const { editor } = this;
    // Any earlier focus ends before the view is read, so that going from one component to another
    // notes the user's own view, not the zoomed one.
    editor.exitFocusMode();
    if (!component.onPage) return;
    const before = { scale: editor.SCALE, center: editor.viewCenter };
    this.viewBefore = before;
    editor.stopEditingText();
    if (!component.startFocusMode) editor.clearSelection();
    // This comes before follow(), which reads the editor's focusEnd.
    const inFocus = editor.holdInFocus(component);
    const stopFollowing = this.follow(component);
    inFocus.addEventListener('abort', () => {
      // Following stops first, so that the drawing below does not lay out the focus again.
      stopFollowing();
      this.viewBefore = undefined;
      this.dress(component, false);
      component.render();
      component.renderNow();
      component.stopFocusMode?.();
      // The centre is set after the scale, so that it is what stands in the end.
      editor.zoomTo(before.scale);
      editor.centerOn(before.center);
      focusCanvas(editor.canvas.holder);
    });
    // The classes and the room are set before the component is drawn and its startFocusMode()
    // runs, so both find the element as it will be.
    this.dress(component, true);
    this.layOut();
    component.renderNow();
    component.startFocusMode?.();
    // This code may load only after the user has begun to write there.
    const isWriting = isTextField(focusedElement()) && component.element.contains(document.activeElement);
    if (!isWriting) focusCanvas(editor.canvas.holder);
  }

  /** What the component may take of the canvas, in pixels. */
  get room(): { readonly width: number; readonly height: number } {
    // In a holder of 1000 × 800 without a toolbar this is 952 × 716: two gutters of 24 off the
    // width, 60 and 24 off the height. On a phone the width stays whole.
    const { canvas, isOnPhone } = this.editor;
    const { clientWidth, clientHeight } = canvas.holder;
    return { width: clientWidth - (isOnPhone ? 0 : 2 * sideGutter), height: clientHeight - topBand - this.getFocusModeBottomBand() };
  }

  /** The quick toolbar of a kind that is worked on in focus mode stands there. */
  getFocusModeBottomBand(): number {
    // A toolbar 48 pixels high makes the band 72; without one, or for a kind without
    // startFocusMode, it is 24.
    const toolbar = this.editor.focusComp?.startFocusMode && (getDockedBar() ?? this.editor.lastQuickSetting?.element);
    return (toolbar?.offsetHeight ?? 0) + FOCUS_BOTTOM_GUTTER;
  }

  /**
   * Runs on entering and again after each followed change, so it works everything out from the
   * present state.
   */
  layOut(): void {
    const { editor, room } = this;
    const { focusComp: component, canvas } = editor;
    if (!component) return;
    // With startFocusMode the box is as large as the room, so the ratio is 1. Any other kind takes
    // the tighter ratio: a box of 476 × 200 in a room of 952 × 716 gives 2, not 3.58.
    const box = component.startFocusMode ? { x: component.x, y: component.y, ...room } : uprightBox(component);
    const scale = allowedScale(Math.min(room.width / box.width, room.height / box.height));
    canvas.holder.style.setProperty('--focus-width', `${room.width}px`);
    canvas.holder.style.setProperty('--focus-height', `${room.height}px`);
    // The view is among what is followed, so a scale that already holds is not set again.
    if (scale !== editor.SCALE) editor.showAtScale(scale);
    // The free room is not in the middle of the holder. With bands of 60 and 24 its middle lies 18
    // pixels lower, which is 9 units of the page at scale 2; centring on a point that much higher
    // moves the component down. A bottom band of 72 makes the value negative and moves it up.
    const lower = (topBand - this.getFocusModeBottomBand()) / 2 / scale;
    editor.centerOn({ x: box.x + box.width / 2, y: box.y + box.height / 2 - lower });
    // What the component contains, and the connections among all of these, are marked with it.
    const held = editor.page?.groupManager.componentsOf(editor.withContents([component])) ?? [];
    this.show([...held, ...(editor.page?.connections.between(held) ?? [])]);
  }

  bar(): unknown {
    const { editor } = this;
    if (!editor.focusMode) return nothing;
    const leave = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return;
      event.preventDefault();
      editor.exitFocusMode();
    };
    return html`<div class="qz-float focus-bar" role="toolbar" aria-label="Focus mode" @keydown=${leave}>
      ${toolButton('Copy link', 'link', () => this.shareFocusMode())}
      <button class="qz-btn" @click=${() => editor.exitFocusMode()}>Exit focus<span class="qz-key">Esc</span></button>
    </div>`;
  }

  async shareFocusMode(): Promise<void> {
    const board = projectShareURL();
    if (!board) return void display_ActionIndicator('A local file has no link to share');
    const { focusComp, page } = this.editor;
    // Only the page that opens is searched for the component.
    const place = writeHash({ focus: focusComp?.cid, page: QZ_PagePool.getPages().size() > 1 ? page?.eid : '' });
    // A failed copy becomes a sentence too, so the user gets an answer in either case.
    const said = await copyToClipBoard4(board.includes('#') ? board : board + place).then(
      () => 'Component Focus URL copied to clipboard!',
      (error: Error) => `Failed to copy URL: ${error.message}`,
    );
    await alert(said);
  }

  /** The view follows the window's size and whatever changes on the page. Answers what ends that. */
  private follow(component: QZ_Component): () => void {
    const { editor } = this;
    const { page, view } = editor;
    const follower = {
      get followed() {
        return [page, view, page?.frames?.clip, component].filter((drawn) => drawn != null);
      },
      // Removing the component or going to another page ends the mode here.
      renderNow: () => (component.onPage === editor.page ? this.layOut() : editor.exitFocusMode()),
    };
    const size = new ResizeObserver(() => renderSoon(follower));
    const stop = () => {
      followers.delete(follower);
      size.disconnect();
    };
    followers.add(follower);
    size.observe(editor.canvas.holder);
    // The signal of the focus takes this listener away when the mode ends; otherwise one would
    // stay behind for each time it was entered.
    editor.lifetime.addEventListener('abort', stop, { signal: editor.focusEnd?.signal });
    return stop;
  }

  /**
   * Serves both ways. Switching off also clears the marks of show() and the address; switching on
   * leaves the marks to layOut().
   */
  private dress(component: QZ_Component, isOn: boolean): void {
    const { editor } = this;
    editor.canvas.holder.classList.toggle('is-focused', isOn);
    editor.canvas.holder.classList.toggle('is-filled', isOn && component.startFocusMode !== undefined);
    component.element.classList.toggle('is-focus', isOn);
    if (!isOn) this.show([]);
    writeAddress({ focus: isOn ? component.cid : null });
    editor.redraw();
    editor.updateQuickSettings();
    editor.updateFullSettings();
  }

  /**
   * Only those that drop out lose the class: after a and b, a call with b and c clears a, leaves b
   * as it is and marks c.
   */
  private show(components: QZ_Component[]): void {
    const now = new Set(components);
    for (const component of this.shown) if (!now.has(component)) component.element.classList.remove('is-in-focus');
    for (const { element } of now) element.classList.toggle('is-in-focus', true);
    this.shown = components;
  }
}

declare global {
  interface QZ_Main {
    focusController?: FocusController;
  }
}
