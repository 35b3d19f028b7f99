import { render } from 'lit';
import { QZ_DerezManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { focusedElement, isTextField } from '#common/utils/focus.ts';
import { inNextFrame, notInNextFrame } from '#common/utils/next-frame.ts';
import { withOperations } from '#common/with-operations.ts';
import type { LiveMeeting } from '#contract/rooms/meetings.ts';
import { followCredits } from '#subjects/account/ai-credits.ts';
import { followDrawings } from '#subjects/automations/follow-drawings.ts';
import { EditorNotices } from '#subjects/notices/EditorNotices.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { addressPart, writeAddress } from '../../canvas/view/address.ts';
import { pressedBefore } from './handoff.ts';
import { LiveMeetings } from './LiveMeetings.ts';
import { WhatsNew } from './news/WhatsNew.ts';
import { sidebarAutomationOperations } from './operations/automations.ts';
import { projectChangingOperations } from './operations/changing.ts';
import { projectCreatingOperations } from './operations/creating.ts';
import { dockingOperations } from './operations/docking.ts';
import { sidebarFetchingOperations } from './operations/fetching.ts';
import { foldingOperations } from './operations/folding.ts';
import { projectOpeningOperations } from './operations/opening.ts';
import { spaceOperations } from './operations/spaces.ts';
import { SidebarAlerts } from './SidebarAlerts.ts';
import { SidebarState } from './SidebarState.ts';
import { sidebarView } from './view/sidebar-view.ts';
import { VisibleRows } from './view/VisibleRows.ts';

declare global {
  interface QZ_Main {
    sidebarController?: QZ_WorkspaceSidebarController;
  }
}

/** How long a window waits for its first lists, in milliseconds. */
const longestFill = 4000;

/** The docked sidebar. Each topic is one file of `operations/`. */
export class QZ_WorkspaceSidebarController extends withOperations(
  SidebarState,
  sidebarAutomationOperations,
  projectChangingOperations,
  projectCreatingOperations,
  dockingOperations,
  sidebarFetchingOperations,
  foldingOperations,
  projectOpeningOperations,
  spaceOperations,
) {
  readonly alerts: SidebarAlerts = new SidebarAlerts(this);
  readonly live: LiveMeetings = new LiveMeetings(this);
  readonly whatsNew: WhatsNew = new WhatsNew(this.editor);

  readonly visibleRows: VisibleRows = new VisibleRows(this.element);

  /** Resolves when the sidebar has its first lists, on a computer that has none yet. */
  readonly filled: Promise<unknown>;

  private readonly drawDue = () => this.renderNow();
  private hasConnected = false;
  /** What the sidebar last showed of the editor. */
  private shown = '';

  constructor(editor: EditorController) {
    super(editor);
    this.boot();
    this.filled = Promise.resolve(this.state.items.recents || this.fill());
  }

  /** Asks while the project is on its way, whose row is among the first: nothing moves when they come. */
  private async fill(): Promise<void> {
    QZ_DerezManager.setLastBoard(QZ_UserSession.getUser(), this.openId).catch(() => {});
    await Promise.race([this.refresh(), new Promise((resolve) => setTimeout(resolve, longestFill))]);
  }

  /** Paints what the cache has, in the place of the copy; the service is left to the project until that is there. */
  private boot(): void {
    const { lifetime } = this.editor;
    this.listing.readCache();
    this.pressed = pressedBefore();
    if (this.pressed?.isTwice) this.renaming = this.pressed;
    this.openHome();
    document.getElementById('qzWSSidebar')?.remove();
    document.body.prepend(this.element);
    this.renderNow();
    this.list.scrollTop = this.state.scroll;
    this.activeRevealed = false;
    this.revealRows();
    this.fillRows();
    this.visibleRows.widen();
    this.redraw();
    this.element.addEventListener('scroll', () => this.visibleRows.isFilled || this.redraw(), {
      capture: true,
      passive: true,
      signal: lifetime,
    });
    this.followCanvas();
    this.takeHand();
    addEventListener('storage', () => this.redraw(), { signal: lifetime });
    lifetime.addEventListener('abort', () => this.destroy());
  }

  /** The row that has led here is still under the pointer, or has the focus: whoever walks through the projects by keys goes on from it. */
  private takeHand(): void {
    const { lifetime: signal } = this.editor;
    const { gid = '', id = '', isByKey = false } = this.pressed ?? {};
    const title =
      isByKey && this.element.querySelector<HTMLElement>(`[data-gid="${CSS.escape(gid)}"][data-id="${CSS.escape(id)}"] .qzWSItemTitle`);
    if (title && !isTextField(focusedElement())) title.focus({ preventScroll: true });
    const follow = () => (this.pressed || this.laterRecents) && setTimeout(() => signal.aborted || this.followHand());
    for (const type of ['pointerover', 'pointerout', 'focusout']) addEventListener(type, follow, { signal, passive: true });
  }

  onBoardLoaded(): void {
    // The service notes the project as opened first, so that the list of recent projects has it.
    this.bar.announceProject();
    this.connect();
    this.openHome();
    this.whatsNew.schedule();
  }

  /** Drawn with the editor's window, which is how the sidebar follows the open project. */
  overCanvas(): unknown {
    const { projectObj, loadingProblem } = this.editor;
    const shown = JSON.stringify([projectObj?.title, projectObj?.spaceId, loadingProblem?.message, this.isLost, qz_main.OFFLINE]);
    if (shown !== this.shown) queueMicrotask(() => this.followEditor());
    this.shown = shown;
    return this.whatsNew.draw();
  }

  /** The running meetings, which the next page of the window is told. */
  get meetings(): LiveMeeting[] {
    return this.live.all;
  }

  /** The state has changed: it is cached, and shows with the next frame. */
  render(): void {
    // Before it shows, it has just been read.
    if (this.element.isConnected) this.listing.writeCache();
    this.redraw();
  }

  redraw(): void {
    inNextFrame(this.drawDue);
  }

  renderNow(): void {
    notInNextFrame(this.drawDue);
    render(sidebarView(this), this.element);
    this.revealRows();
    this.fillRows();
  }

  /** The row that has come into sight may lie far from those that were near it. */
  private fillRows(): void {
    if (!this.visibleRows.isFilled) render(sidebarView(this), this.element);
  }

  /** The part that scrolls. */
  get list(): HTMLElement {
    return this.element.querySelector('.qzWSBody') as HTMLElement;
  }

  /** The project was lost on its way here. A page of it may have failed for the same reason a moment before. */
  private get isLost(): boolean {
    return Boolean(qz_main.rtc?.refusal && !qz_main.rtc.wasIn);
  }

  private followEditor(): void {
    const { projectObj, loadingProblem } = this.editor;
    if (projectObj) for (const row of this.listing.copiesOf(this.openId)) row.title = projectObj.title;
    // A project can also fail after its record has come.
    if (loadingProblem && (this.isLost || !this.hasConnected)) {
      this.connect();
      void this.bar.returnToPreviousProject();
    }
    this.openHome();
    this.render();
  }

  private connect(): void {
    if (this.hasConnected) return;
    this.hasConnected = true;
    const channel = EditorNotices.ofWindow(this.editor.lifetime);
    channel.follow((notice) => {
      this.alerts.receive(notice);
      this.followNotice(notice);
    });
    channel.onJoin((isAgain) => {
      if (!isAgain) return;
      this.refreshSoon();
      void this.alerts.fetchAlerts();
    });
    followCredits(channel, this);
    followDrawings(channel);
    this.followRuns(channel);
    void this.alerts.fetchAlerts();
    if (qz_main.WORKSPACE_WINDOW)
      void import('./bar/stand-in.ts').then(({ standInForDashboard }) => standInForDashboard(this.bar, this.alerts));

    const spaceLink = addressPart('space');
    if (spaceLink) writeAddress({ space: null });
    void this.refresh().then(() => (spaceLink ? this.openSpaceLink(spaceLink) : undefined));
  }

  private destroy(): void {
    for (const timer of Object.values(this.timers)) clearTimeout(timer);
    notInNextFrame(this.drawDue);
    document.body.classList.remove('qzWSOpen', 'qzWSAside', 'qzWSAnim');
    this.element.remove();
  }
}
