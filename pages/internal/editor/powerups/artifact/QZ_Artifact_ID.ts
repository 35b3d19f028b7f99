import type { ScreenPoint } from '#stage/run-gesture.ts';
import type { NamesStored } from '../../model/saved/new-ids.ts';
import type { WrittenTogether } from '../../model/sharing/merge.ts';
import './artifact.css';
import { html, nothing } from 'lit';
import { defaultFont, fontFamilyOf, quotedFamily } from '#common/fonts/local-fonts.ts';
import { withFrameKey } from '#common/frame-key.ts';
import { QZ_Global } from '#common/QZ_Global.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import type { MenuAction } from '#common/widgets/menu.ts';
import type { ArtifactEntry } from '#contract/artifact-library.ts';
import { clamp } from '#contract/clamp.ts';
import type { Grant } from '#contract/powerups/artifact/board-calls.ts';
import type { People } from '#contract/powerups/artifact/messages.ts';
import {
  type ArtifactPointer,
  type ArtifactRecord,
  codePath,
  dataPath,
  emptyArtifact,
  hasApplication,
  readArtifact,
  withoutKeys,
  writeArtifactRecord,
} from '#contract/powerups/artifact/record.ts';
import { type Delta, mergeSnapshots, type SharedState, type StateSnapshot } from '#contract/powerups/artifact/state.ts';
import { plainTextForm } from '#contract/powerups/document.ts';
import type { EditorController } from '#editor/canvas/EditorController.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { withPageOpen } from '#editor/model/services.ts';
import { aiSource } from '../../components/base/ai-source.ts';
import { askingToolbar } from '../../components/base/converting.ts';
import { closeToolbarOf } from '../../components/base/GeneratingToolbar.ts';
import { withProperties } from '../../components/base/kind.ts';
import { QZ_ArtifactClock, QZ_ArtifactPeers } from '../../components/base/service-clock.ts';
import { getCurrentUserId, getCurrentUserName, idInApplications, roomMembers } from '../../components/workshop/base/people.ts';
import { powerUpFont } from '../base/PowerUp.ts';
import { boxInside, placeInside } from '../base/places.ts';
import { TITLEBAR } from '../base/TitleBar.ts';
import { type ArtifactOwner, ArtifactView } from './ArtifactView.ts';
import { drawForApplication, pickForApplication } from './asking.ts';
import { QZ_ArtifactBoard } from './board/ArtifactBoard.ts';
import type { BoardOwner } from './board/BoardOwner.ts';
import { Framed } from './Framed.ts';
import { personFor, personMeant } from './known-people.ts';
import { pointerTo } from './library-pointer.ts';
import { friendlyError } from './problems.ts';
import { tend } from './tending.ts';

export { QZ_Artifact_IDQuickSettings, QZ_Artifact_IDSettings } from './panels.ts';

const artifact = {
  text: '',
  artifactData: writeArtifactRecord(emptyArtifact),
  artifactGrants: '{}',
  artifactLinks: '[]',
  artifactWidth: 0,
  artifactHeight: 0,
  ...powerUpFont(),
  esize: { width: 482, height: 420 + TITLEBAR + 2 },
};

/** What the service says of an application that it has stored. */
interface Answer {
  readonly [field: `artifact${string}`]: unknown;
  readonly cid?: unknown;
  readonly modify?: unknown;
}

/** A small application that the AI has written. It runs in a frame of its own, and all who see the board use it together. */
export class QZ_Artifact_ID extends withProperties(Framed, artifact) implements ArtifactOwner, BoardOwner, NamesStored, WrittenTogether {
  override readonly kindTitle = 'Artifact';
  override readonly kindIcon = 'apps';
  readonly mergedTexts = ['artifactData', 'artifactGrants', 'artifactLinks'] as const;
  readonly versionedText = 'artifactData';
  /** The record is no document that panels change: applications write to it, and the AI. */
  readonly changes = {};
  protected override readonly form = plainTextForm;
  readonly view = new ArtifactView(this);
  readonly board = new QZ_ArtifactBoard(this);
  private visibility: IntersectionObserver | undefined;
  /** Ends with the frame. */
  private watching = new AbortController();

  /** An application works on the board around it, and may ask for all that the editor does there. */
  override get editor(): EditorController {
    return super.editor as EditorController;
  }

  protected read(value: unknown): unknown {
    return value;
  }

  get generating() {
    const { dataHint } = this.view;
    return {
      noun: 'artifact',
      hint: 'What shall it do? Such as: a lottery for our stand-up',
      // The service stores what is written.
      onlyConverts: qz_main.FILEMODE === true,
      ...(dataHint && { dataHint: `Change only the content: ${dataHint}` }),
    };
  }

  get isMade(): boolean {
    return hasApplication(this.getDataObj());
  }

  /** Never fails: what cannot be read is empty. */
  getDataObj(): ArtifactRecord {
    return readArtifact(this.artifactData);
  }

  getArtifactURL(record = this.getDataObj()): string {
    return addressOf(codePath(record.pointer));
  }

  getDataURL(record = this.getDataObj()): string {
    return addressOf(dataPath(record.pointer));
  }

  protected content(): unknown {
    const { view } = this;
    view.follow();
    const isEmpty = !this.isMade && !this.isGenerating;
    return html`${this.titleBar.draw()}<div class="powerup-drawing artifact">${view.element}${isEmpty ? this.empty() : nothing}</div>`;
  }

  private empty(): unknown {
    if (this.isReadonly) return html`<p class="artifact-empty">Nothing has been made here yet.</p>`;
    return this.invitation('A small application for this board: a draw, a vote, a game, a timer.', () => this.openGeneratePrompt());
  }

  // Frames
  override openFrame(): void {
    if (this.view.isOpen || !this.isMade) return;
    const measure = () => {
      QZ_ArtifactClock.sync();
      QZ_ArtifactPeers.ask();
    };
    measure();
    super.openFrame();
    this.watching = new AbortController();
    const { signal } = this.watching;
    const { events } = qz_main.rtc ?? {};
    events?.addEventListener('presence', () => this.updateCollabUsers(), { signal });
    // A board often shows before its room answers.
    events?.addEventListener('presence', measure, { signal });
    // When the user turns to the board, such as to its undo, it has what was written last.
    addEventListener('focus', () => this.view.live.store(), { signal });
    const tell = (clock: number) => this.view.say('clock', { clock, ice: this.ice });
    QZ_ArtifactClock.subs.push(tell);
    signal.addEventListener('abort', () => QZ_ArtifactClock.subs.splice(QZ_ArtifactClock.subs.indexOf(tell), 1));
  }

  hasStarted(): void {
    this.setupViewportObserver();
  }

  override closeFrame(): void {
    this.visibility?.disconnect();
    this.watching.abort();
    super.closeFrame();
  }

  /** One types at once in the field that the double click was on. */
  override openEditor(editor?: EditorController, event?: ScreenPoint): void {
    super.openEditor(editor, event);
    if (!event || !this.presence.isEntered) return;
    const [at, view] = [placeInside(this, event), boxInside(this, this.view.element)];
    this.view.say('press', { x: at.x - view.x, y: at.y - view.y });
  }

  override stopInteract(): void {
    this.view.live.store();
  }

  override escape(): boolean {
    return false;
  }

  /** One that draws in space rests while nobody sees it. */
  setupViewportObserver(): void {
    this.visibility?.disconnect();
    this.visibility = undefined;
    if (this.getDataObj().settings.uses3d !== true || this.isPicture || !('IntersectionObserver' in globalThis)) return;
    const tell = (entries: readonly IntersectionObserverEntry[]) =>
      this.view.say('visible', { visible: entries.at(-1)?.isIntersecting === true });
    this.visibility = new IntersectionObserver(tell, { threshold: 0.05 });
    this.visibility.observe(this.element);
  }

  // What the application needs of the window
  get people(): People {
    const users = roomMembers().map(({ userid, uname, online }) => personFor(userid, uname, online));
    const me = personFor(getCurrentUserId() ?? '', getCurrentUserName() || 'Visitor', true);
    // Visitors of a public link learn nobody's name.
    if (qz_main.PUBLIC) return { users: [], me: { ...me, id: '', name: 'Visitor', avatar: '' } };
    return { users: users.some(({ id }) => id === me.id) ? users : [me, ...users], me };
  }

  /** The font as CSS has it. Where nobody has chosen one it is the system's, for which no application has to load anything. */
  get font(): string {
    const family = fontFamilyOf(this);
    const chosen = family === fontFamilyOf({ fontType: defaultFont }) ? '' : `${quotedFamily(family)}, `;
    return `${this.fontSize}px ${chosen}system-ui, sans-serif`;
  }

  get clock(): number {
    return QZ_ArtifactClock.offset;
  }

  get ice(): readonly object[] {
    return QZ_ArtifactPeers.iceServers();
  }

  /** The user may have gone to another page right after the press: the right is that of the application's own. */
  storeState(live: StateSnapshot, undoable: ReadonlySet<string>): void {
    if (this.onPage) withPageOpen(this.onPage, () => this.isReadonly || this.keepState(live, undoable));
  }

  /** What others have written is stored along with it, and is no step of this user's. */
  private keepState(live: StateSnapshot, undoable: ReadonlySet<string>): void {
    const stored = this.getDataObj();
    const text = writeArtifactRecord({ ...stored, ...mergeSnapshots(stored, withKeysOf(live, stored, undoable)) });
    if (text !== this.artifactData) {
      this.e2xml.addPropSingle('artifactData', text, 'default', true);
      QZ_ChangeManager.CHANGED(true);
    }
    if (undoable.size === 0) return;
    const present = this.getDataObj();
    this.commitDataObj({ ...present, ...mergeSnapshots(present, live) }, true);
  }

  /** Stores another record. */
  commitDataObj(record: ArtifactRecord, undoable: boolean): void {
    const { onPage: page } = this;
    const text = writeArtifactRecord(record);
    if (!page || this.isReadonly || text === this.artifactData) return;
    const write = () => {
      this.artifactData = text;
    };
    if (undoable) QZ_ChangeManager.edit([this], write, { page });
    else withPageOpen(page, () => this.e2xml.addPropSingle('artifactData', text, 'default', true));
  }

  sendLive(live: Delta): void {
    if ((qz_main.rtc?.sessionCount ?? 0) > 1) qz_main.rtc?.signalArtifact(this, '*', { live });
  }

  sendSignal(to: string, data: unknown): void {
    const username = to === '*' ? to : personMeant(to);
    if (!this.isReadonly && username) qz_main.rtc?.signalArtifact(this, username, { signal: data });
  }

  /** Takes a signal from the same application in another window. It counts only if its sender may edit. */
  applyPeerSignal(from: string, data: unknown, canEdit: boolean): void {
    if (!canEdit) return;
    const { live, signal } = Object(data);
    if (live) this.view.live.applyLiveDelta(live);
    else if (signal !== undefined) this.view.say('signal', { from: idInApplications(from), data: signal });
  }

  updateCollabUsers(): void {
    this.view.updatePeople();
  }

  readonly drawPicture = drawForApplication;
  readonly pickFile = pickForApplication;

  async openLink(address: string): Promise<void> {
    await qz_main.openURL?.(address, true, !this.presence.isOpen);
  }

  /** Calls the board at once, since the user's press counts only for a moment. */
  callBoard(operation: string, fields: object, gesture: boolean): Promise<unknown> {
    return this.board.handle(operation, fields, gesture);
  }

  leaveBoard(): void {
    this.board.reset();
  }

  /** A copy runs the same version, which never changes; its next one is its own. */
  withStoredNames(property: string, before: string, renewed: string): string | undefined {
    if (property !== 'artifactData') return undefined;
    return writeArtifactRecord({ ...readArtifact(renewed), pointer: readArtifact(before).pointer });
  }

  captureLiveShot(callback: (picture: string) => void): void {
    void this.view.capture().then(callback);
  }

  /** What the user has allowed it. */
  get myGrants(): readonly Grant[] {
    return this.board.permissions.given;
  }

  get application(): string {
    const { cid, token, version = '', rev } = this.getDataObj().pointer;
    return [cid || this.cid, token, version, rev].join(' ');
  }

  /** Takes back what the user has allowed. */
  withdraw(name: Grant): void {
    this.board.permissions.withdraw(name);
    this.editor.updateQuickSettings();
  }

  keepForBoard(name: 'artifactLinks' | 'artifactGrants', text: string): void {
    const { onPage: page } = this;
    if (page)
      withPageOpen(page, () => {
        this.e2xml.addPropSingle(name, text, 'default', true);
        QZ_ChangeManager.CHANGED(true);
      });
  }

  // The library
  /** A new tile begins with an application of the library. */
  fillFromLibrary(entry: ArtifactEntry, state: SharedState = {}): void {
    this.text = entry.name;
    this.artifactWidth = entry.width;
    this.artifactHeight = entry.height;
    this.esize = { width: entry.width + 2, height: entry.height + TITLEBAR + 2 };
    this.artifactData = writeArtifactRecord({ pointer: pointerTo(entry), state, settings: { theme: 'light', uses3d: entry.uses3d } });
  }

  /** Another application takes the place of this one: one step, whose undo brings back what people have shared, too. */
  applyLibraryArtifact(entry: ArtifactEntry): void {
    if (this.isReadonly) return;
    this.view.live.store();
    const record = this.getDataObj();
    this.keepForBoard('artifactGrants', '{}');
    this.keepForBoard('artifactLinks', '[]');
    QZ_ChangeManager.edit([this], () => {
      const settings = { ...record.settings, uses3d: entry.uses3d };
      this.artifactData = writeArtifactRecord({
        ...record,
        ...withoutKeys(record, Object.keys(record.state)),
        pointer: pointerTo(entry),
        settings,
      });
      this.text = entry.name;
      this.artifactWidth = entry.width;
      this.artifactHeight = entry.height;
      this.applyRecommendedSize();
    });
    tend(this);
  }

  /** What the library needs to find this application at the service. */
  get librarySource() {
    const { cid, token, entry, version = '', rev, dataRev } = this.getDataObj().pointer;
    const named = { sourceCid: cid || this.cid, sourceToken: token, sourceEntry: entry, sourceRev: rev || 0, sourceDataRev: dataRev || 0 };
    return { ...named, sourceVersion: version, sourceFlat: version === '' };
  }

  // The size
  /** The size that the application was made for, with the title and the border around the frame. */
  applyRecommendedSize(): boolean {
    const { artifactWidth, artifactHeight, esize } = this;
    if (artifactWidth <= 0 || artifactHeight <= 0) return false;
    const fitting = { width: artifactWidth + 2, height: artifactHeight + TITLEBAR + 2 };
    if (esize.width === fitting.width && esize.height === fitting.height) return false;
    QZ_ChangeManager.edit([this], () => {
      this.esize = fitting;
    });
    return true;
  }

  applyContentHeight(contentHeight: number): void {
    if (!(contentHeight >= 40)) {
      display_ActionIndicator("Couldn't measure this artifact's content. Modify it with AI once, then try again.");
      return;
    }
    const height = clamp(contentHeight, 120, 2000) + TITLEBAR;
    if (height !== this.height)
      QZ_ChangeManager.edit([this], () => {
        this.height = height;
      });
  }

  // The AI
  openAIMenu(): void {
    if (!this.isReadonly) askingToolbar(this.editor, [this])?.openAIMenu?.();
  }

  openGeneratePrompt(text = ''): void {
    if (this.isReadonly || qz_main.FILEMODE) return;
    // There is nothing to work in yet, or it is about to change.
    this.presence.leave();
    this.editor.selectItems([this]);
    const toolbar = askingToolbar(this.editor, [this]);
    toolbar?.ask?.({ type: 'createai' });
    if (text) toolbar?.suggest?.(text);
  }

  get moreForAI(): readonly MenuAction[] {
    if (qz_main.FILEMODE) return [];
    const changeContent = () => askingToolbar(this.editor, [this])?.ask?.({ type: 'modifydata' });
    return [
      ...(this.view.dataHint ? [{ label: 'Change only its content', run: changeContent }] : []),
      ...(this.canRevert ? [{ label: 'Back to the version before', run: () => this.revertAI() }] : []),
    ];
  }

  override getModifyPrompt(prompt: string) {
    const record = this.getDataObj();
    const { pointer } = record;
    const { id: projectid } = this.editor.projectObj ?? {};
    const named = { cid: (pointer.entry && pointer.cid) || this.cid, projectid };
    if (!hasApplication(record)) return { prompt, modifyData: named };
    const known = {
      modify: true,
      artifactPath: pointer.path,
      artifactEntry: pointer.entry,
      artifactRev: pointer.rev || 0,
      artifactDataRev: pointer.dataRev || 0,
      artifactState: JSON.stringify(record.state),
    };
    // The token of the library stays there: the service then makes a copy of the project's own.
    return { prompt, modifyData: { ...named, ...known, ...(pointer.source !== 'library' && { artifactToken: pointer.token }) } };
  }

  /** What an AI may read of the running application. */
  getReadData() {
    const record = this.getDataObj();
    return hasApplication(record) ? { state: this.shared, people: this.people.users.map(({ id, name }) => ({ id, name })) } : null;
  }

  override getConvertPrompt(prompt: string, _toComp: string, toCompName: string): string {
    const extra = prompt.trim() && ` use this prompt while converting: '${prompt}' `;
    return `Convert it to ${toCompName} ${extra} from this artifact titled '${this.getFrameTitle()}' and its shared state JSON (extract the data from this json) : '${JSON.stringify(this.shared)}' `;
  }

  override get generatedContent() {
    return { title: this.getFrameTitle(), ...this.shared };
  }

  private get shared() {
    return { ...this.view.firstValues, ...this.getDataObj().state };
  }

  get canRevert(): boolean {
    const { source, version, entry } = this.getDataObj().pointer;
    return entry !== '' && !source && !version && !this.isGenerating && !this.isReadonly && !qz_main.FILEMODE;
  }

  /** Goes back to what the AI had made before. */
  revertAI(): void {
    if (!this.canRevert) return;
    const { cid, token: artifactToken, rev, dataRev } = this.getDataObj().pointer;
    const { id: projectid } = this.editor.projectObj ?? {};
    const name = { cid: cid || this.cid, projectid, artifactToken, artifactRev: rev || 0, artifactDataRev: dataRev || 0 };
    const work = async () => aiSource()?.generateAIComp({ revert: true, prompt: '', ...name }, this.eid, this.NAME);
    void this.whileGenerating('Going back to the version before…', work).catch((error: Error) => display_ActionIndicator(error.message));
  }

  /** What fails is a sentence for the user. */
  override async whileGenerating<Result>(caption: string, work: () => Promise<Result>): Promise<Result> {
    try {
      return await super.whileGenerating(caption, work);
    } catch (error) {
      throw friendlyError(error as Error);
    }
  }

  /** The service has stored a new application, another version of this, or other data for it. */
  override sendGenText({ data }: { readonly data?: Readonly<Record<string, unknown>> }): void {
    closeToolbarOf(this);
    const answer = Object(data) as Answer;
    if (typeof answer.artifactEntry !== 'string' || this.isReadonly) return;
    this.view.live.store();
    const record = this.getDataObj();
    const pointer = pointerOf(answer, record.pointer);
    const isNew = !answer.modify && !answer.artifactDataOnly;
    // A new application knows nothing of the state of the old one. Other data is first of all what people see of it again.
    const left = isNew ? Object.keys(record.state) : answer.artifactDataOnly ? Object.keys(this.view.firstValues) : [];
    // What the users have allowed the old one, they have not allowed this.
    if (isNew && hasApplication(record)) {
      this.keepForBoard('artifactGrants', '{}');
      this.keepForBoard('artifactLinks', '[]');
    }
    const { myGrants } = this;
    const settings = answer.artifactDataOnly ? record.settings : { ...record.settings, uses3d: answer.artifactUses3d === true };
    QZ_ChangeManager.edit([this], () => {
      this.artifactData = writeArtifactRecord({ ...record, ...withoutKeys(record, left), pointer, settings });
      if (answer.artifactTitle) this.text = String(answer.artifactTitle);
      if (Number(answer.artifactWidth) > 0 && Number(answer.artifactHeight) > 0) {
        this.artifactWidth = Number(answer.artifactWidth);
        this.artifactHeight = Number(answer.artifactHeight);
        this.applyRecommendedSize();
      }
    });
    if (!isNew) this.board.permissions.keepHere(myGrants);
    tend(this);
  }
}

const addressOf = (path: string): string => (path ? withFrameKey(`${QZ_Global.getNodeServerURL()}/${path}`) : '');

function pointerOf(answer: Answer, before: ArtifactPointer): ArtifactPointer {
  const { artifactPath, artifactEntry, artifactToken, artifactCid, artifactRev, artifactDataRev, artifactVersion, cid } = answer;
  return {
    entry: String(artifactEntry),
    path: String(artifactPath ?? before.path),
    token: String(artifactToken ?? before.token),
    cid: String(cid ?? artifactCid ?? before.cid),
    rev: Number(artifactRev) || 0,
    dataRev: Number(artifactDataRev) || 0,
    ...(typeof artifactCid === 'string' && { artifactCid }),
    ...(typeof artifactVersion === 'string' && artifactVersion && { version: artifactVersion }),
    // What it was before belongs to somebody else.
    ...(before.source === 'library' ? { forkedFrom: before.libId ?? '' } : before.forkedFrom && { forkedFrom: before.forkedFrom }),
  };
}

/** `live` with what `stored` holds of these keys. */
function withKeysOf(live: StateSnapshot, stored: StateSnapshot, keys: ReadonlySet<string>): StateSnapshot {
  const take = <Value>(from: Readonly<Record<string, Value>>, other: Readonly<Record<string, Value>>) =>
    Object.fromEntries([
      ...Object.entries(from).filter(([key]) => !keys.has(key)),
      ...Object.entries(other).filter(([key]) => keys.has(key)),
    ]);
  return { state: take(live.state, stored.state), stateVers: take(live.stateVers ?? {}, stored.stateVers ?? {}) };
}
