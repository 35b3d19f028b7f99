/*
 * Keeps the windows of a meeting on one page and one stretch of canvas. Scrolls, resizes and scale
 * changes end in one handler, which schedules a send in the presenter's window and elsewhere
 * checks whether the user has moved away. An incoming view is stored with its page, and applied
 * when that page is on display and no text is being written. The window then notes what it really
 * shows, and a later departure from that pauses following until the user resumes. receive compares
 * senders with the presenter that setPresenter stored, so rosters have to come through first.
 */
import { isWatching } from '#editor/window/presenting.ts';
import '@infolektuell/noto-color-emoji/index.css';
import { html, nothing } from 'lit';
import { avatarURL } from '#common/records/people.ts';
import { inNextFrame } from '#common/utils/next-frame.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { peerColor } from '#common/widgets/avatar.ts';
import type { Change } from '#contract/rooms/changes.ts';
import type { Edit } from '#contract/rooms/edits.ts';
import { userOf } from '#contract/rooms/room.ts';
import type { Peer } from '#contract/rooms/signalling.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { centerOnPlace } from '../../canvas/view/page-layer.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import { followers } from '../../model/render-queue.ts';

type View = Change<'presenterScroll'>['scrollData'];

/** In milliseconds. */
const sendDelay = 50;
/**
 * For this long after a view has been applied, further movement counts as its late effect, such as
 * a scroll event that the browser delivers afterwards, and not as the user's.
 */
const settlingTime = 400;
/** In screen pixels. */
const tolerance = 3;

/** The view side of a presentation: the presenter's window sends what it shows, and the others show the same until they go their own way. */
export class Follow {
  followPaused = false;

  private presenter: Peer | undefined;
  private currentPageId: string | null = null;
  /**
   * Stored while following is paused too, so that resuming leads to the newest view and not to the
   * one at which the user left.
   */
  private lastPresenterData: { view: View; pageId: string } | undefined;
  /** What this window showed when it was last set from the presenter. */
  private followExpect: { view: View; size: string; at: number } | undefined;
  /** The user's last choice, which the title says. */
  private choice: 'none' | 'stopped' | 'resumed' = 'none';
  /** The page that this window is being taken to. */
  private navigating: string | undefined;
  /**
   * The page that was last dealt with, so that repeated calls of followPage for the same page do
   * nothing.
   */
  private shownPageId: string | undefined;
  private sendTimer = 0;
  /**
   * The scale of the last view sent. Starting at 0 makes the first view go out as a zoom.
   */
  private sentScale = 0;
  /** The end of a text that the user is writing, which the view waits for. */
  private awaited: AbortSignal | undefined;

  constructor(
    private readonly editor: EditorController,
    private readonly changePage: (pageId: string) => void,
  ) {
    const { canvas, lifetime: signal } = editor;
    let scale = editor.SCALE;
    const moved = () => {
      scale = editor.SCALE;
      if (qz_main.PRESENTER_OWNER) this.transmitSoon();
      else this.checkFollowerPan();
    };
    // A scale can change without a scroll event, so this entry compares it with the last one that
    // moved has seen. A render at an unchanged scale does nothing.
    const zoom = { followed: [], renderNow: () => void (scale !== editor.SCALE && moved()) };
    // A ResizeObserver also reports once when it begins to observe, so moved runs soon after
    // construction even if no size changes.
    const sides = new ResizeObserver(moved);
    canvas.holder.addEventListener('scroll', moved, { signal });
    sides.observe(canvas.holder);
    followers.add(zoom);
    signal.addEventListener('abort', () => {
      followers.delete(zoom);
      sides.disconnect();
    });
  }

  get isFollower(): boolean {
    return isWatching();
  }

  /** Takes the presenter from each new roster. If that brings somebody new, the presenter says where to look. */
  setPresenter(presenter: Peer | undefined, pageId: string | null): void {
    // Windows are compared, not users: the same person presenting from another window counts as
    // new and clears a pause. No presenter before and after counts as no change.
    const hasChanged = presenter?.clientid !== this.presenter?.clientid;
    const isNewPage = hasChanged || pageId !== this.currentPageId;
    this.presenter = presenter;
    this.currentPageId = pageId;
    // Noted here so that followPage does not take the page already on display for one that the
    // user has just opened.
    this.shownPageId = this.editor.page?.eid;
    if (hasChanged) {
      this.followPaused = false;
      this.followExpect = undefined;
      this.lastPresenterData = undefined;
      this.choice = 'none';
      if (qz_main.cursorController?.shownChip?.isSticky) qz_main.cursorController.hideChip();
      this.editor.redraw();
    }
    if (qz_main.PRESENTER_OWNER) this.transmitSoon();
    else if (isNewPage) void this.switchPage();
  }

  receive({ changeobj: change, pageid }: Edit<'changesync'>, connection: string): void {
    // Both kinds carry a complete view, so they are handled alike from here on.
    const view = change?.type === 'presenterScroll' ? change.scrollData : change?.type === 'presenterZoom' && change.zoomData;
    if (!view || !this.isFollower || userOf(connection) !== this.presenter?.userid) return;
    this.lastPresenterData = { view, pageId: pageid };
    this.applyPresenterView();
  }

  /** Another page may show now. */
  followPage(): void {
    const pageId = this.editor.page?.eid;
    if (!pageId || pageId === this.shownPageId) return;
    this.shownPageId = pageId;
    // A page change pauses a follower unless switchPage is making it or it leads to the
    // presenter's current page.
    if (qz_main.PRESENTER_OWNER) this.changePage(pageId);
    else if (this.isFollowing && !this.navigating && pageId !== this.currentPageId) void this.pauseFollow();
  }

  async pauseFollow(): Promise<void> {
    this.followPaused = true;
    this.editor.redraw();
    const stop = () => {
      this.choice = 'stopped';
    };
    const cursors = await this.editor.use('cursorController');
    // During the wait the user may have resumed or the presenter may have gone, and the chip would
    // then offer a way back that no longer applies.
    if (!this.followPaused || !this.presenter) return;
    const image = this.presenter.profileImage || avatarURL(this.presenter.userid, 64);
    const back = { action: `Back to ${this.name}`, run: () => this.resumeFollow() };
    cursors?.showChip({
      image,
      person: { id: this.presenter.userid, name: this.name },
      text: 'You left the view.',
      ...back,
      secondary: { action: 'Stop following', run: stop },
      isSticky: true,
    });
  }

  /**
   * The pause is lifted before switchPage is called, because that method and applyPresenterView
   * both return early while following is paused.
   */
  resumeFollow(): void {
    this.followPaused = false;
    this.choice = 'resumed';
    qz_main.cursorController?.hideChip();
    this.editor.redraw();
    void this.switchPage();
  }

  /** The frame around the canvas, in the colour of the presenter's cursor. */
  frame(): unknown {
    return this.isFollowing
      ? html`<div id="qzFollowFrame" class="meeting-follow" style="--peer: ${peerColor(this.presenter?.userid ?? '')}"></div>`
      : nothing;
  }

  /** The words in the top bar. */
  title(): unknown {
    if (!this.presenter) return nothing;
    const { name } = this;
    const watching = `You are watching a live presentation by ${name}`;
    const [text, tooltip] = qz_main.PRESENTER_OWNER
      ? ['🔴 Presenting Live ', 'You are currently hosting a live presentation to all project members']
      : {
          none: ['🔴 Live Presentation ', watching],
          resumed: [`Following ${name}`, watching],
          stopped: [`${name} is presenting`, `Click to follow ${name} again`],
        }[this.choice];
    return this.followPaused
      ? html`<button id="qzDerezTopBarProjectTitlePresent" class="qz-btn meeting-title" title=${tooltip} @click=${() => this.resumeFollow()}>${text}</button>`
      : html`<span id="qzDerezTopBarProjectTitlePresent" class="meeting-title" title=${tooltip}>${text}</span>`;
  }

  private get isFollowing(): boolean {
    return this.isFollower && !this.followPaused;
  }

  private get name(): string {
    return this.presenter?.displayName || 'the presenter';
  }

  /**
   * The middle of the visible area and not its corner, so that windows of different sizes centre
   * on the same place. An area at x 100 that is 800 wide gives 500.
   */
  private get view(): View {
    const { x, y, width, height } = this.editor.areaAround(0);
    return { contentCenterX: x + width / 2, contentCenterY: y + height / 2, scale: this.editor.SCALE };
  }

  private get size(): string {
    const { clientWidth, clientHeight } = this.editor.canvas.holder;
    return `${clientWidth} ${clientHeight}`;
  }

  /**
   * Each call restarts the timer, so a burst of movement sends one view: calls at 0, 30 and 60 ms
   * lead to a single send at about 110 ms.
   */
  private transmitSoon(): void {
    clearTimeout(this.sendTimer);
    this.sendTimer = window.setTimeout(() => {
      const { view, editor } = this;
      // Tested when the timer fires and not when it is set, since presenting may have ended or the
      // page closed in between.
      if (!qz_main.PRESENTER_OWNER || !editor.page || editor.EDITCOMPMODE) return;
      // A page that is still loading is tried again after another delay. A loading problem ends
      // the retries, which would otherwise go on for as long as it lasts.
      if (!editor.pageloaded) return void (editor.loadingProblem || this.transmitSoon());
      const isZoom = view.scale !== this.sentScale;
      this.sentScale = view.scale;
      qz_main.rtc?.changeSync(
        isZoom ? { type: 'presenterZoom', zoomData: view } : { type: 'presenterScroll', scrollData: view },
        editor.page,
      );
    }, sendDelay);
  }

  private async switchPage(): Promise<void> {
    const { editor, currentPageId } = this;
    const page = currentPageId && QZ_PagePool.getPage(currentPageId);
    // Another page would end the suggestion that the user draws, or the saved component that they edit.
    if (!this.isFollowing || qz_main.SUGGESTMODE || editor.EDITCOMPMODE) return;
    if (page && page !== editor.page && !page.folder) {
      if (editor.VIEWER && page.navHide) return display_ActionIndicator('Presenter switched to a page that is disabled for view');
      this.navigating = page.eid;
      // The old expectation belongs to the page being left. Without it checkFollowerPan judges
      // nothing until a view is applied to the new page.
      this.followExpect = undefined;
      await editor.viewPage(page);
      // A later switch may have begun during the wait. Its page stays marked then, and the call
      // below does nothing until that switch is done.
      if (this.navigating === page.eid) this.navigating = undefined;
    }
    this.applyPresenterView();
  }

  private applyPresenterView(): void {
    const { editor, lastPresenterData: last } = this;
    if (!last || !this.isFollowing || this.navigating || last.pageId !== editor.page?.eid || editor.EDITCOMPMODE) return;
    if (editor.textEditor) return void this.waitForEndOf(editor.textEditor.ended);
    // The scale is set before the centring, so that the place is centred at the scale it will be
    // seen at.
    editor.zoomTo(last.view.scale);
    centerOnPlace(editor, last.view.contentCenterX, last.view.contentCenterY);
    // Read back from the canvas and not copied from the presenter's view, so that a small gap
    // between what was asked and what was reached is not mistaken for a pan.
    this.followExpect = { view: this.view, size: this.size, at: performance.now() };
  }

  /** Nobody has the text that they write pulled away. With Tab they go on in the next one. */
  private waitForEndOf(writing: AbortSignal): void {
    // Views keep arriving while the user writes. One listener for each text is enough, since it
    // applies whatever view is the latest when the text ends.
    if (this.awaited === writing) return;
    this.awaited = writing;
    writing.addEventListener('abort', () => inNextFrame(() => this.applyPresenterView()), { once: true });
  }

  private checkFollowerPan(): void {
    const { followExpect: expected } = this;
    if (!this.isFollowing || !expected || this.navigating) return;
    const { view } = this;
    // The larger of the two shifts, in canvas units. Multiplied by the scale it becomes screen
    // pixels: a shift of 5 at scale 0.5 is 2.5 pixels and within the tolerance, while at scale 1
    // it is 5 and pauses following.
    const way = Math.max(
      Math.abs(view.contentCenterX - expected.view.contentCenterX),
      Math.abs(view.contentCenterY - expected.view.contentCenterY),
    );
    // A panel that opens moves the view too, but the user has not left it.
    if (this.size !== expected.size) this.applyPresenterView();
    else if (performance.now() - expected.at < settlingTime) expected.view = view;
    else if (way * view.scale > tolerance || view.scale !== expected.view.scale) void this.pauseFollow();
  }
}
