/*
 * Puts a shared coding session on the board and tells that session about its window: who the user
 * is, who is online, which engines can be reached and where the transcript is stored. Session,
 * view and cloud engine live in a map by component id, and `kept` points them to the component
 * object that is live now. From then on changes of the room and of the bridge are followed, until
 * the component leaves its page and the entry is removed. What is drawn depends on the session's
 * status, on whether this user is its host, and on whether the agent runs in this window.
 */
import { cutText } from '#contract/cut-text.ts';
import './code-session.css';
import { html, nothing, type TemplateResult } from 'lit';
import { fontFamilyOf, quotedFamily } from '#common/fonts/local-fonts.ts';
import { icon } from '#common/icons.ts';
import { allowedHere, allowHere } from '#common/kept/allowed.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { peerColor } from '#common/widgets/avatar.ts';
import { focusCanvas } from '#common/widgets/canvas-focus.ts';
import { toolButton as smallButton } from '#common/widgets/controls.ts';
import { copyText } from '#common/widgets/copy-text.ts';
import { confirm } from '#common/widgets/questions.ts';
import type { CodeEvent } from '#contract/ai/agent-frames.ts';
import type { MentionedItem, SessionMode, SessionParticipant } from '#contract/powerups/code-session/record.ts';
import { decodeSession, participantKey, storedSession } from '#contract/powerups/code-session/record.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { withPageOpen } from '#editor/model/services.ts';
import { withProperties } from '../../base/kind.ts';
import { getCompText, getRefactoredText, kindTitleOf } from '../../base/layers.ts';
import { getMemberName } from '../base/people.ts';
import { Widget } from '../base/Widget.ts';
import { panelWith } from '../base/WidgetPanel.ts';
import { WidgetToolbar } from '../base/WidgetToolbar.ts';
import { CloudEngine } from './CloudEngine.ts';
import { CloudSetup } from './CloudSetup.ts';
import type { SessionContext } from './items.ts';
import { SessionView } from './SessionView.ts';
import { type Engine, type SessionConsent, type SessionWindow, SharedSession } from './SharedSession.ts';

/**
 * 14 is also the font size at which `content` draws without zoom; change both together.
 */
const codeSession = { sessionData: '', fontSize: 14, esize: { width: 460, height: 620 } };

/** How many things on the board are offered. */
const mostItems = 80;

const mostConsents = 40;

interface Context extends SessionContext {
  readonly me: SessionParticipant;
  readonly isHost: boolean;
  readonly hostOnline: boolean;
  readonly engineHere: boolean;
  readonly bridgeConnected: boolean;
  readonly hasWorkspace: boolean;
  readonly cloudAllowed: boolean | undefined;
}

/** The sessions of this window. They outlast the component, which is another object once its page was fetched anew. */
const sessions = new Map<string, Kept>();

/**
 * `session` and `view` point back to a component, and both must move together when another object
 * takes its place.
 */
interface Kept {
  readonly session: SharedSession;
  readonly view: SessionView;
  readonly engine: CloudEngine;
  readonly setup: CloudSetup;
  readonly lifetime: AbortController;
  /** The session is told of changes in the room and of the bridge. */
  follows: boolean;
}

/** A coding agent at work. One of the team runs it, and all follow and steer. */
export class QZ_ClaudeCodeSession_ID extends withProperties(Widget, codeSession) implements SessionWindow {
  override readonly kindTitle = 'Claude Code Session';
  override readonly kindIcon = 'code';
  readonly generating = undefined;

  override get MODIFYAI(): boolean {
    return false;
  }

  override get CONVERTAI(): boolean {
    return false;
  }

  /** What people have asked for and what the agent has answered. */
  override getSaidContent(): unknown {
    // Only prompts and answers count; calls of tools, questions and notices give an empty list,
    // which `flatMap` drops.
    const lines = decodeSession(this.sessionData)?.items.flatMap((item) =>
      item.k === 'prompt' ? `${item.by.name}: ${item.text}` : item.k === 'text' ? item.text : [],
    );
    return lines?.join('\n');
  }

  /**
   * Finds the session of this component or begins one. An object that is not live, such as one
   * drawn for a picture, may read it but neither takes it over nor starts to follow. A live one
   * makes itself the place of the session and the view, so whoever reads this may change both.
   */
  private get kept(): Kept {
    const kept = sessions.get(this.cid) ?? this.begin();
    if (!this.isLive) return kept;
    if (kept.view.component !== this) {
      kept.view.component = this;
      kept.session.place = this;
    }
    if (!kept.follows) this.follow(kept);
    return kept;
  }

  get session(): SharedSession {
    return this.kept.session;
  }

  private begin(): Kept {
    const session: SharedSession = new SharedSession(this);
    const setup = new CloudSetup({
      eid: this.eid,
      // Asks the session for its place each time instead of holding `this`, because the component
      // may be replaced while the setup lives on.
      get isReadonly() {
        return !session.place.canEdit;
      },
      start: (repo) => session.hosting.startCloud(repo),
      redraw: () => session.place.redraw(),
    });
    const kept = {
      session,
      setup,
      engine: new CloudEngine(),
      view: new SessionView(this),
      lifetime: new AbortController(),
      follows: false,
    };
    sessions.set(this.cid, kept);
    return kept;
  }

  /** Once it stands on the open board: before, it may be a picture or a copy. */
  private follow(kept: Kept): void {
    // Set before all else: the steps below can come back to `kept`, which would otherwise register
    // every listener a second time.
    kept.follows = true;
    const { session, lifetime } = kept;
    const { signal } = lifetime;
    session.readState();
    // The socket's id as last seen. A different one in a later presence event means a new
    // connection, and an agent in the cloud is then opened again.
    let connection = qz_main.rtc?.socket?.id;
    const followRoom = () => {
      const { id } = qz_main.rtc?.socket ?? {};
      // The service knows this window under another name now.
      if (id !== connection) session.hosting.followService();
      connection = id;
      session.followPresence();
    };
    // Aborting `lifetime` removes this listener and the others that were given the same signal.
    qz_main.rtc?.events.addEventListener('presence', followRoom, { signal });
    // What was said in the last seconds would be gone with the window.
    addEventListener('pagehide', () => session.saveNow(), { signal });
    void this.followBridge(signal);
  }

  private async followBridge(signal: AbortSignal): Promise<void> {
    const { editor } = this;
    // Visitors of a public board, and editors without the feature, get no bridge; the rest of the
    // method runs for them all the same.
    const bridge = !this.isPublic && editor?.hasFeature('agentBridgeController') ? await editor.use('agentBridgeController') : undefined;
    bridge?.events.addEventListener('change', () => this.session.hosting.followBridge(), { signal });
    // The room tells who else is there, and what they know.
    await qz_main.rtc?.whenInStep(signal);
    // The component may have left during the wait. Reading `session` now would begin a new entry
    // in the map for a component that is gone.
    if (signal.aborted) return;
    const { session, kept } = this;
    session.requestSync();
    // The cloud is asked about only where no session was ever started, as the greeting is what
    // offers it.
    if (!session.readState().mode && !qz_main.FILEMODE) void kept.setup.cloudSetup();
  }

  /** A copy is a transcript: no agent works for it. */
  override renewOwnIds(): void {
    const session = decodeSession(this.sessionData);
    if (!session?.mode) return;
    // Without the agent's id and a host nobody can resume the original's conversation from the
    // copy. Prompts still waiting are dropped too, so none is sent twice.
    const { claudeSessionId: _, host: _host, ...rest } = session;
    this.sessionData = storedSession({ ...rest, status: 'ended', queue: [] });
  }

  /** Far from the view it is not drawn, and the others wait for its agent all the same. */
  override enter(layer: HTMLElement): void {
    super.enter(layer);
    // Reading `kept` is the whole purpose: it begins the session and follows the room even if
    // nothing is drawn. The timeout lets the entering finish before `isLive` is asked.
    setTimeout(() => this.isLive && this.kept);
  }

  /** Another page may only have taken its place. */
  override leaveLayer(): void {
    super.leaveLayer();
    queueMicrotask(() => {
      // By the time the microtask runs, a new object may have made itself the view's component.
      // Then the session goes on, and only an object that is still the current one and stands on
      // no page ends it.
      const kept = sessions.get(this.cid);
      if (this.onPage || !kept || kept.view.component !== this) return;
      // The agent is ended before the entry is deleted. `leave` sends its message through
      // `engineOf` and redraws, and both can read `kept`, which would begin a new session if the
      // entry were already gone.
      kept.session.hosting.leave();
      kept.lifetime.abort();
      sessions.delete(this.cid);
    });
  }

  override openEditor(): void {
    this.kept.view.view.box.focus();
  }

  leaveField(): void {
    focusCanvas(this.element);
  }

  // What the session knows of its window

  get username(): string {
    return QZ_UserSession.getUser().username ?? '';
  }

  get me(): SessionParticipant {
    const { firstName, lastName } = QZ_UserSession.getUser();
    const { username } = this;
    // Falls back from the full name to the part of the username before "@", and then to "You", so
    // a participant has a name in any case.
    const name = `${firstName ?? ''} ${lastName ?? ''}`.trim() || (username.split('@')[0] ?? '') || 'You';
    return { key: participantKey(username), name, color: peerColor(username) };
  }

  get consent(): SessionConsent {
    // Consents are looked up by component id and apart from `sessionData`, which others on the
    // board can change. Where none is found no prompt counts as allowed, and the hosting holds
    // back those in the queue when its agent is ready.
    return allowedHere('qz_code_sessions', this.cid) ?? { prompts: [] };
  }

  set consent(consent) {
    // Replaces the whole consent, so a caller that changes one part has to spread the old one into
    // it.
    allowHere('qz_code_sessions', this.cid, consent, mostConsents);
  }

  get isPublic(): boolean {
    return globalThis.qz_main?.PUBLIC === true;
  }

  get online(): readonly string[] {
    const { rtc } = qz_main;
    // Without a room this user alone counts as online.
    return rtc ? [...rtc.onlineSessions.values()] : [this.username];
  }

  nameOf(username: string): string {
    return getMemberName(username, username.split('@')[0]);
  }

  get signal(): SessionWindow['signal'] {
    const { rtc } = qz_main;
    // Undefined without a room. The hosting checks for that before it waits for a sync with the
    // host.
    return rtc && ((to, data) => rtc.signalArtifact(this, to, data));
  }

  get isBridgeConnected(): boolean {
    return qz_main.agentBridgeController?.isConnected() ?? false;
  }

  get hasWorkspace(): boolean {
    // Only a clear `false` from the bridge means that it knows no agent. Before it has told
    // anything this is true, so ask `isBridgeConnected` as well.
    return qz_main.agentBridgeController?.getAgentInfo()?.codes !== false;
  }

  engineOf(mode: SessionMode): Engine | undefined {
    // The local engine is shared by the window and is undefined until the bridge's controller is
    // loaded, while each session has its own for the cloud.
    return mode === 'local' ? qz_main.agentBridgeController : this.kept.engine;
  }

  /** What the agent does that the service runs. */
  hearAgent(event: unknown): void {
    this.kept.engine.take(event as CodeEvent);
  }

  connect(): void {
    void this.editor?.use('agentBridgeController').then((bridge) => bridge?.connectWithDialog());
  }

  tell(notice: string): void {
    display_ActionIndicator(notice);
  }

  giveBack(text: string): void {
    const { view } = this.kept.view;
    // Text that was typed in the meantime wins over the text that comes back.
    if (!view.box.text.trim()) view.box.text = text;
    view.redraw();
  }

  store(text: string): void {
    const { onPage: page } = this;
    // A component that has been taken off its page has nowhere to write, and the text is not
    // stored.
    if (!page) return;
    withPageOpen(page, () => {
      this.e2xml.addPropSingle('sessionData', text, 'default', true);
      QZ_ChangeManager.CHANGED(true);
    });
  }

  redraw(): void {
    this.render();
  }

  boardItems(): readonly MentionedItem[] {
    const items: MentionedItem[] = [];
    for (const component of this.editor?.page?.childComponents.data ?? []) {
      const { cid } = component;
      if (!cid || cid === this.cid) continue;
      const label = labelOf(component);
      // Components without a label are left out and do not count towards the limit. Of the kind's
      // title the first "2" is removed, so "Table2" is offered as "Table".
      if (label) items.push({ cid, label: cutText(label, 80), type: kindTitleOf(component).replace('2', '') });
      if (items.length === mostItems) break;
    }
    return items;
  }

  applyPeerSignal(from: string, data: unknown, canEdit: boolean): void {
    this.session.applyPeerSignal(from, data, canEdit);
  }

  context(): Context {
    const { session, me, isPublic, canEdit } = this;
    const { isHost, hostOnline, hosting } = session;
    // Only the host may answer what the agent asks permission for, which matches the check in the
    // hosting's `answer`. This object is made anew at each call, so do not hold it across a
    // change.
    return {
      readonly: !canEdit,
      public: isPublic,
      me,
      isHost,
      hostOnline,
      engineHere: hosting.isHere,
      canAnswerPermissions: isHost,
      bridgeConnected: this.isBridgeConnected,
      hasWorkspace: this.hasWorkspace,
      cloudAllowed: this.kept.setup.cloudAllowed,
    };
  }

  // What shows

  /** The session is used here, and not only drawn for a picture. */
  private get isLive(): boolean {
    const { editor } = this;
    return editor !== undefined && this.isAtHand && !editor.RENDER;
  }

  protected override get cardLook() {
    return { padding: '0', gap: '0', overflow: 'hidden' };
  }

  protected content(): unknown {
    const { session, view } = this.kept;
    session.readState();
    view.show();
    // A font size of 21 gives a zoom of 1.5, which enlarges spacing and buttons along with the
    // text.
    const look = `zoom: ${this.fontSize / 14}; --qz-font: ${quotedFamily(fontFamilyOf(this))}, system-ui, sans-serif`;
    return html`${this.head()}<div class="widget-chat" data-theme="light" style=${look}>${view.view.element}${this.notice()}</div>`;
  }

  private head(): TemplateResult {
    const { status, host, repo } = this.session.readState();
    const { isHost, engineHere, readonly: isReadonly } = this.context();
    const state = { new: 'Not started', idle: 'Ready', running: 'At work', ended: 'Ended' }[status];
    // Missing parts leave no separator behind: a local session without a repository shows just the
    // host's name and the state.
    const where = [host?.name, repo?.fullName, state].filter(Boolean).join(' · ');
    // While a session is open, others who can edit may take it over, but only the host can end it,
    // and only in the window where the agent runs. Stopping a turn is open to everybody who can
    // edit.
    const isOpen = status === 'idle' || status === 'running';
    return html`<header class="session-head">
      ${icon('code')}
      <div><b class="qz-clip">${this.kindTitle}</b><span class="code-where qz-clip" role="status">${where}</span></div>
      ${status === 'running' && !isReadonly ? smallButton('Stop', 'player-stop', () => this.session.act({ a: 'stop' })) : nothing}
      ${isOpen && !isHost && !isReadonly ? smallButton('Run it on your machine', 'arrows-exchange', () => this.takeOver()) : nothing}
      ${isOpen && engineHere && isHost ? smallButton('End session', 'x', () => this.kept.view.end()) : nothing}
    </header>`;
  }

  /** Beneath the conversation, where nobody can write at present. */
  private notice(): unknown {
    const { items, status, host } = this.session.readState();
    const { readonly: isReadonly, isHost, engineHere, hostOnline } = this.context();
    // Before anything was said the greeting offers the start, and with the agent in this window
    // there is nothing to resume.
    if (isReadonly || items.length === 0 || engineHere) return nothing;
    const start = (label: string) => html`<button class="qz-btn is-main" @click=${() => this.goOn()}>${label}</button>`;
    if (status === 'ended' || status === 'new') return html`<div class="code-notice">This session has ended. ${start('Start again')}</div>`;
    // The host may have the agent in another window or may have reloaded this one, so resuming is
    // left to a click here.
    if (isHost) return html`<div class="code-notice">Your agent does not run in this window. ${start('Resume here')}</div>`;
    // With the host online no notice is needed, as prompts can reach the agent there.
    return hostOnline
      ? nothing
      : html`<div class="code-notice">${host?.name || 'The host'} is away. ${start('Go on with your agent')}</div>`;
  }

  /** Shows while nothing has been said. */
  greeting(): unknown {
    const { readonly: isReadonly, engineHere, hasWorkspace, bridgeConnected } = this.context();
    // Comes before the other cases, so that nobody is offered a second start while the agent gets
    // ready.
    if (engineHere) return html`<div class="code-start"><i class="qz-spinner"></i><p role="status">Your agent starts…</p></div>`;
    if (isReadonly) return html`<div class="code-start"><p>No session has been started here yet.</p></div>`;
    const copy = smallButton('Copy', 'copy', () => copyText(exampleStart));
    return html`<div class="code-start">
      <h3 class="qz-heading">A coding agent for your team</h3>
      <p>It works in a folder on your computer. Everybody on this board follows along and can ask it for something; you decide what it may do.</p>
      <button class="qz-btn is-main" @click=${() => this.startLocal()}>Start on this computer</button>
      ${
        bridgeConnected && hasWorkspace
          ? nothing
          : html`<p class="code-line">${howToStart}</p>
            <div class="code-command"><code class="code-detail">${exampleStart}</code>${copy}</div>`
      }
      ${qz_main.FILEMODE ? nothing : this.kept.setup.renderCloudSetup()}
    </div>`;
  }

  startLocal(): Promise<void> {
    return this.session.hosting.startLocal();
  }

  /** Starts the agent again where it worked before. */
  private goOn(): unknown {
    const { hosting, isHost } = this.session;
    const { mode, repo, status } = this.session.readState();
    // Whoever is not the host of a cloud session goes on with an agent on their own computer, and
    // so becomes the host. A local session takes the same way.
    if (mode !== 'cloud' || !isHost || !repo) return this.startLocal();
    // An ended session has to be started anew with its repository; an open one only needs its
    // engine again, which resumes by the stored id of the agent's session.
    return status === 'ended' ? hosting.startCloud(repo) : hosting.openEngine();
  }

  private async takeOver(): Promise<void> {
    const name = this.session.live?.host?.name || 'The host';
    const detail = `It goes on with the agent on your computer, and that of ${name} ends.`;
    // The question is asked only if the host is online, since otherwise nobody's work is
    // interrupted. Declining leaves everything as it was.
    if (!this.session.hostOnline || (await confirm('Take this session over?', { action: 'Take over', detail }))) await this.startLocal();
  }
}

const howToStart = 'For this the bridge has to know your agent. Start it in the folder of your code, for example with';
const exampleStart = 'QZ_BRIDGE_CODE="npx @agentclientprotocol/claude-agent-acp" quazel-bridge';

function labelOf(component: Parameters<typeof getCompText>[0]): string {
  try {
    // Line breaks and runs of spaces become one space, so that a label fits in a single row and
    // can be found again in the prompt's words.
    return getRefactoredText(getCompText(component)).replace(/\s+/g, ' ').trim();
  } catch {
    // A component whose text cannot be read is treated like one without a label, and `boardItems`
    // goes on with the next.
    return '';
  }
}

/**
 * Offers the border toggle alone; stopping, taking over and ending stand in the widget's own
 * header.
 */
export class QZ_ClaudeCodeSession_IDQuickSettings extends WidgetToolbar<QZ_ClaudeCodeSession_ID> {
  override controls() {
    return [this.borderToggle()];
  }
}

export const QZ_ClaudeCodeSession_IDSettings = panelWith(QZ_ClaudeCodeSession_IDQuickSettings);
