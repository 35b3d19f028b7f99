import '#editor/powerups/artifact/artifact.css';
import './overlay.css';
import { html, render } from 'lit';
import { withFrameKey } from '#common/frame-key.ts';
import { dropWork, leaveWork, takeWork } from '#common/kept/typing.ts';
import { QZ_Global } from '#common/QZ_Global.ts';
import { joinUnfinished } from '#common/unfinished.ts';
import type { Box } from '#common/utils/geometry.ts';
import { toolButton } from '#common/widgets/controls.ts';
import { confirm } from '#common/widgets/questions.ts';
import type { ArtifactEntry } from '#contract/artifact-library.ts';
import type { Grant } from '#contract/powerups/artifact/board-calls.ts';
import { grantKey } from '#contract/powerups/artifact/grants.ts';
import type { People, PickedFiles } from '#contract/powerups/artifact/messages.ts';
import { codePath, dataPath, emptyArtifact, readArtifact, writeArtifactRecord } from '#contract/powerups/artifact/record.ts';
import { mergeSnapshots, type SharedState, type StateSnapshot } from '#contract/powerups/artifact/state.ts';
import { QZ_ArtifactClock, QZ_ArtifactPeers } from '#editor/components/base/service-clock.ts';
import { getCurrentUserId, getCurrentUserName } from '#editor/components/workshop/base/people.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import type { QZ_Page } from '#editor/model/QZ_Page.ts';
import { type ArtifactOwner, ArtifactView } from '#editor/powerups/artifact/ArtifactView.ts';
import { askForApplication, drawForApplication, pickForApplication } from '#editor/powerups/artifact/asking.ts';
import { QZ_ArtifactBoard } from '#editor/powerups/artifact/board/ArtifactBoard.ts';
import type { BoardOwner } from '#editor/powerups/artifact/board/BoardOwner.ts';
import { withContents } from '#editor/powerups/artifact/data-address.ts';
import { personFor } from '#editor/powerups/artifact/known-people.ts';
import { pointerTo } from '#editor/powerups/artifact/library-pointer.ts';
import type { BoardController } from '../../canvas/BoardController.ts';

export interface OverlayOptions {
  readonly libId: string;
  readonly title: string;
  /** The state that the application begins with. */
  readonly state: SharedState;
  /** What it may change. */
  readonly links?: readonly QZ_Component[];
  /** New items go beside it. */
  readonly near?: QZ_Component;
  /** What it may do without asking the user. */
  readonly grants?: readonly Grant[];
}

/** How long the user sees that the result is on the board, in milliseconds. */
const farewell = 400;

/** Runs an application of the library over the board. What it shares lasts as long as the visit; what it writes to the board ends that. */
export class ArtifactOverlay implements ArtifactOwner, BoardOwner {
  private static present: ArtifactOverlay | undefined;

  static async open(editor: BoardController, entry: ArtifactEntry, options: OverlayOptions): Promise<void> {
    if (ArtifactOverlay.present) return;
    const overlay = new ArtifactOverlay(editor, entry, options);
    ArtifactOverlay.present = overlay;
    await overlay.begin((await takeWork<SharedState>(overlay.place)) ?? options.state).catch((error) => {
      overlay.end();
      throw error;
    });
  }

  readonly view = new ArtifactView(this);
  private readonly board = new QZ_ArtifactBoard(this);
  private readonly element = Object.assign(document.createElement('dialog'), { className: 'artifact-overlay' });
  data: string;
  artifactLinks: string;
  artifactGrants: string;
  readonly embedLoaded = true;
  readonly isPicture = false;
  readonly font = '14px system-ui, sans-serif';
  readonly onPage: QZ_Page | null;
  private readonly near: Readonly<Box>;
  private readonly life = new AbortController();
  /** The name under which the work is kept when the window ends first. */
  private readonly place: string;
  /** The application holds work that is not on the board. */
  private isDirty = false;

  constructor(
    readonly editor: BoardController,
    entry: ArtifactEntry,
    { title, state, links = [], near, grants = [] }: OverlayOptions,
  ) {
    this.text = title;
    // A picture of the library lies beside nothing.
    this.place = `${entry.id} over ${near?.cid ?? 'the board'}: ${Object(state.src).url}`;
    this.data = writeArtifactRecord({ ...emptyArtifact, pointer: pointerTo(entry), settings: { theme: 'light', uses3d: entry.uses3d } });
    const user = getCurrentUserId() ?? '';
    this.artifactLinks = JSON.stringify(links.map(({ cid }) => ({ cid, edit: true, own: false, by: user, at: Date.now() })));
    this.artifactGrants = JSON.stringify(Object.fromEntries(grants.map((name) => [grantKey(name, user), { by: user, at: Date.now() }])));
    this.onPage = near?.onPage ?? editor.page;
    this.near = near ?? { ...editor.viewCenter, width: 0, height: 0 };
    this.element.ariaLabel = title;
    this.element.addEventListener('cancel', (event) => {
      event.preventDefault();
      void this.close();
    });
    joinUnfinished({ store: () => this.keep() }, this.life.signal);
    // A user who goes to another page has left the application.
    editor.lifetime.addEventListener('abort', () => this.end(), { signal: this.life.signal });
  }

  readonly text: string;

  private async begin(state: SharedState): Promise<void> {
    const record = readArtifact(this.data);
    this.data = writeArtifactRecord({ ...record, state: await withContents(state) });
    render(
      html`<header><h2 class="qz-heading qz-grow">${this.text}</h2>${toolButton('Close', 'x', () => void this.close())}</header>
        <div class="artifact">${this.view.element}</div>`,
      this.element,
    );
    document.body.append(this.element);
    this.element.showModal();
    this.view.follow();
    this.view.open();
  }

  async close(): Promise<void> {
    const question = 'Close the editor? Your changes are not on the board yet.';
    if (this.isDirty && !(await confirm(question, { action: 'Close', refusal: 'Go on' }))) return;
    this.finish();
  }

  /** Nothing is left to go on with. */
  private finish(): void {
    dropWork(this.place);
    this.end();
  }

  /** Keeps the work: a user who opens the application again for the same thing goes on from there. */
  private keep(): unknown {
    return this.isDirty && leaveWork(this.place, readArtifact(this.data).state);
  }

  private end(): void {
    if (ArtifactOverlay.present !== this) return;
    ArtifactOverlay.present = undefined;
    this.life.abort();
    this.view.close();
    this.element.close();
    this.element.remove();
  }

  // The place of new items
  get x(): number {
    return this.near.x;
  }

  get y(): number {
    return this.near.y;
  }

  get width(): number {
    return this.near.width;
  }

  get height(): number {
    return this.near.height;
  }

  get isReadonly(): boolean {
    return !this.editor.EDITOR || this.onPage !== this.editor.page;
  }

  // What the application needs
  get people(): People {
    const me = personFor(getCurrentUserId() ?? '', getCurrentUserName() || 'Me', true);
    return { users: [me], me };
  }

  get clock(): number {
    return QZ_ArtifactClock.offset;
  }

  get ice(): readonly object[] {
    return QZ_ArtifactPeers.iceServers();
  }

  getArtifactURL(): string {
    return addressOf(codePath(readArtifact(this.data).pointer));
  }

  getDataURL(): string {
    return addressOf(dataPath(readArtifact(this.data).pointer));
  }

  storeState(live: StateSnapshot): void {
    const record = readArtifact(this.data);
    this.data = writeArtifactRecord({ ...record, ...mergeSnapshots(record, live) });
    this.isDirty = true;
  }

  sendLive(): void {
    this.isDirty = true;
  }

  sendSignal(): void {}
  hasStarted(): void {}

  readonly askAI = askForApplication;
  readonly drawPicture = drawForApplication;

  pickFile(accept: 'image' | 'pdf' | 'any'): Promise<PickedFiles> {
    return this.away(() => pickForApplication(accept));
  }

  async openLink(address: string): Promise<void> {
    await qz_main.openURL?.(address, true, true);
  }

  pressKey({ key }: KeyboardEventInit): void {
    if (key === 'Escape') void this.close();
  }

  /** What it has written to the board is what the user came for. */
  async callBoard(operation: string, fields: object, gesture: boolean): Promise<unknown> {
    const work = () => this.board.handle(operation, fields, gesture);
    if (operation === 'pick') return this.away(work);
    const answer = await work();
    if (operation === 'update' || operation === 'create') {
      this.isDirty = false;
      dropWork(this.place);
      // Until then the application may still tell of changes, which are kept if the window ends.
      setTimeout(() => this.finish(), farewell);
    }
    return answer;
  }

  leaveBoard(): void {
    this.board.reset();
  }

  keepForBoard(name: 'artifactLinks' | 'artifactGrants', text: string): void {
    this[name] = text;
  }

  /** Out of the way while the user chooses something on the board or in its library. */
  private async away<Result>(work: () => Promise<Result>): Promise<Result> {
    this.element.close();
    try {
      return await work();
    } finally {
      if (ArtifactOverlay.present === this) {
        this.element.showModal();
        this.view.focus();
      }
    }
  }
}

const addressOf = (path: string): string => (path ? withFrameKey(`${QZ_Global.getNodeServerURL()}/${path}`) : '');
