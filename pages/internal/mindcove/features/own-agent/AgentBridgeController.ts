import { QZ_Global } from '#common/QZ_Global.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { fetchFromService } from '#common/remote.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { writeStored } from '#common/utils/storage.ts';
import type { AgentFrame, AgentInfo, CodeEvent, ToolFrame } from '#contract/ai/agent-frames.ts';
import type { AssistantReply, AssistantStep, Question } from '#contract/ai/assistant.ts';
import type { Generation } from '#contract/ai/board-frames.ts';
import type { CodeOperation, CodeRequest } from '#contract/ai/code-requests.ts';
import type { AIAnswer } from '#contract/ai/requests.ts';
import { FileAsking } from '#editor/generating/FileAsking.ts';
import type { BoardController } from '../../canvas/BoardController.ts';
import type { BoardAssistant } from '../assistant/BoardAssistant.ts';
import { lostConnection } from '../assistant/OwnTurns.ts';
import { AgentLink } from './AgentLink.ts';
import { PairingDialog } from './PairingDialog.ts';
import { OFF_KEY, TOKEN_KEY } from './token-key.ts';
import { Writings } from './Writings.ts';

type Answer = Omit<AIAnswer, 'cmd' | 'reqid'>;

/** A message of the conversation, or other words, while the agent answers them. */
export interface ChatHandlers {
  /** The whole answer so far. */
  onDelta?(fullText: string): void;
  onStep?(step: AssistantStep & { phase: 'start' | 'end' }): void;
  onDone(ok: boolean, reply?: AssistantReply, error?: string): void;
}

interface ChatOptions {
  /** The part of the window that asks, such as "skilldraft". */
  readonly surface?: string;
  /** The question is no message of the conversation. */
  readonly utility?: boolean;
  readonly query?: Question;
  readonly canDraw?: boolean;
  readonly user?: string;
}

/** How many answered calls are remembered. */
const mostReplied = 500;
/** How long an answer for an artifact may take, in milliseconds. The program itself gives up before. */
const artifactPatience = 85_000;

type CodeOptions = Omit<Extract<CodeRequest, { t: 'code-open' }>, 't' | 'sid'>;

/** Brings the user's own agent, on this machine, to the board. */
export class AgentBridgeController {
  /** Tells "change" when the agent has come or gone. */
  readonly events = new EventTarget();
  private agentInfo: AgentInfo | null = null;
  private chatTurn: (ChatHandlers & { readonly id: string }) | null = null;
  /** The user has cancelled the last turn, with all that it does on the board. */
  private cancelling = new AbortController();
  /** The functions that wait for an answer for an artifact. */
  private readonly artifactAnswers = new Map<string, (answer: { readonly answer?: string; readonly error?: string }) => void>();
  /** The listeners of coding sessions, by the `cid` of the component. */
  private readonly codeSessions = new Map<string, (event: CodeEvent) => void>();
  /** The calls that were answered in this run of the program. */
  private readonly repliedIds = new Set<number>();
  private readonly link = new AgentLink({
    frame: (frame) => this.take(frame),
    changed: () => this.follow(),
    // A new connection may mean a new run, which numbers its calls anew.
    opened: () => this.repliedIds.clear(),
    closed: () => {
      this.endChat(false, undefined, lostConnection);
      for (const end of [...this.artifactAnswers.values()]) end({ error: 'disconnected' });
    },
    refused: (why) => this.dialog.showPairError(why),
  });
  private readonly dialog = new PairingDialog(this.link);
  private readonly writings = new Writings(this.link);
  private wasConnected = false;
  private automationToken: Promise<string | undefined> | undefined;
  private told = '';

  constructor(readonly editor: BoardController) {
    Object.assign(editor, { agentBridgeController: this });
    if (isFile()) qz_main.fileAsking = new FileAsking(editor);
    const tell = () => this.sendState();
    for (const event of ['focus', 'blur']) addEventListener(event, tell, { signal: editor.lifetime });
    document.addEventListener('visibilitychange', tell, { signal: editor.lifetime });
    const titles = new MutationObserver(tell);
    titles.observe(document.head, { childList: true, characterData: true, subtree: true });
    editor.lifetime.addEventListener('abort', () => titles.disconnect());
    // Another window was paired, which holds for this browser.
    const greet = ({ key }: StorageEvent) => key === TOKEN_KEY && this.link.status === 'pairing' && void this.link.greet();
    addEventListener('storage', greet, { signal: editor.lifetime });
    editor.lifetime.addEventListener('abort', () => this.link.disable());
  }

  isConnected(): boolean {
    return this.link.status === 'connected';
  }

  /** Whether the agent has gone by itself, and was not switched off by the user. */
  get isLost(): boolean {
    return this.agentInfo !== null && this.link.isEnabled && !this.isConnected();
  }

  getAgentInfo(): AgentInfo | null {
    return this.agentInfo;
  }

  isDebug(): boolean {
    return localStorage.getItem('qz_agent_debug') === '1';
  }

  /** Switches the agent on, and lets the user pair it. */
  headerToggleHandler(): void {
    writeStored(OFF_KEY, false);
    this.link.isWanted = true;
    this.link.enable();
    void this.dialog.open();
  }

  connectWithDialog(): void {
    this.headerToggleHandler();
  }

  autoConnect(): void {
    this.link.enable();
  }

  /** The AI of the service answers again. */
  disable(): void {
    writeStored(OFF_KEY, true);
    this.link.disable();
    this.writings.giveUp();
  }

  /** Whether the agent takes it. It answers one at a time. */
  sendChat(text: string, handlers: ChatHandlers, options: ChatOptions = {}): boolean {
    if (!this.isConnected() || this.chatTurn) return false;
    const id = crypto.randomUUID();
    this.chatTurn = { ...handlers, id };
    this.cancelling = new AbortController();
    this.link.send({ t: 'chat', id, text, ...options });
    return true;
  }

  cancelChat(): void {
    if (this.chatTurn) this.link.send({ t: 'cancel', id: this.chatTurn.id });
    this.chatTurn = null;
    this.cancelling.abort();
  }

  forget(session: string): void {
    this.link.send({ t: 'forget', session });
  }

  /** The agent's answer to what an artifact asks. Nothing where it answers none. */
  artifactAi(prompt: string, { json = false }: { readonly json?: boolean } = {}): Promise<string> | undefined {
    const { agentInfo } = this;
    if (!this.isConnected() || !agentInfo?.artifactAi || !agentInfo.hasLocalAgent) return undefined;
    const id = `aai_${Date.now()}_${Math.floor(100_000 * Math.random())}`;
    return new Promise((resolve, reject) => {
      const timer = setTimeout(() => this.artifactAnswers.get(id)?.({ error: 'timeout' }), artifactPatience);
      this.artifactAnswers.set(id, ({ answer, error }) => {
        clearTimeout(timer);
        this.artifactAnswers.delete(id);
        if (answer === undefined) reject(new Error(error || 'ai-error'));
        else resolve(answer);
      });
      this.link.send({ t: 'artifact-ai', id, prompt, json });
    });
  }

  /** Has a coding agent work for a session, or go on. False where nobody hears it. */
  openCodeSession(cid: string, options: CodeOptions, onFrame: (event: CodeEvent) => void): boolean {
    if (!this.isConnected()) return false;
    this.codeSessions.set(cid, onFrame);
    this.link.send({ t: 'code-open', sid: cid, ...options });
    return true;
  }

  sendCodeSession({ op, ...fields }: CodeOperation): void {
    this.link.send({ t: `code-${op}`, ...fields } as CodeRequest);
  }

  /** Nothing where the service has to do it. */
  async generate(request: Generation, signal?: AbortSignal): Promise<Answer | undefined> {
    return this.takes(request) ? this.writings.write(request, signal) : undefined;
  }

  private takes({ comptype, aitype, data }: Generation): boolean {
    // What was there before lies in the service. And the user may have left it to that, as for a persona of somebody else.
    return (
      this.isConnected() &&
      !data.isLeftToService &&
      !data.fillPictures &&
      !data.revert &&
      Boolean(this.agentInfo?.writes.includes(comptype ?? aitype ?? ''))
    );
  }

  private readonly receivers: { readonly [Name in AgentFrame['t']]?: (frame: Extract<AgentFrame, { t: Name }>) => void } = {
    code: () => this.link.become('pairing'),
    paired: ({ agent }) => {
      this.agentInfo = agent;
      this.link.become('connected');
      this.register();
      void this.signInAutomations();
    },
    agent: ({ agent }) => {
      this.agentInfo = agent;
      this.follow();
    },
    'chat-text': ({ id, text }) => this.chatOf(id)?.onDelta?.(text),
    'chat-step': ({ id, step }) => this.chatOf(id)?.onStep?.(step),
    'chat-end': ({ id, ok, reply, error }) => this.chatOf(id) && this.endChat(ok, reply, error),
    generated: (frame) => this.writings.take(frame),
    coding: ({ sid, event }) => this.codeSessions.get(sid)?.(event),
    'artifact-answer': ({ id, answer, error }) =>
      this.artifactAnswers.get(id)?.({ ...(answer !== undefined && { answer }), ...(error && { error }) }),
  };

  private take(frame: AgentFrame): void {
    if (this.isDebug()) console.log('[agent]', frame);
    const receive = this.receivers[frame.t] as ((frame: AgentFrame) => void) | undefined;
    if (receive) receive(frame);
    else void this.runTool(frame as ToolFrame);
  }

  /** What comes for any other is lost. */
  private chatOf(id: string): ChatHandlers | null {
    return this.chatTurn?.id === id ? this.chatTurn : null;
  }

  private endChat(ok: boolean, reply?: AssistantReply, error?: string): void {
    const turn = this.chatTurn;
    this.chatTurn = null;
    turn?.onDone(ok, reply, error);
  }

  /** Each call is answered, whatever comes of it. */
  private async runTool(frame: ToolFrame): Promise<void> {
    const { connection } = this.link;
    const signal = AbortSignal.any([this.cancelling.signal, this.editor.lifetime]);
    const outcome = await import('./tools.ts')
      .then(({ runTool }) => runTool(this.editor, frame, signal))
      .then(
        (data) => [true, data] as const,
        (error: Error) => [false, error.message] as const,
      );
    // Another call may have its number by now.
    if (this.link.connection === connection) this.reply(frame.id, outcome[0], outcome[1]);
  }

  /** Once for each call. A failure that comes later is told to the user. */
  reply(id: number, ok: boolean, outcome: unknown): void {
    if (this.repliedIds.has(id)) {
      if (!ok) display_ActionIndicator(String(outcome || 'The draw failed'));
      return;
    }
    this.repliedIds.add(id);
    if (this.repliedIds.size > mostReplied) this.repliedIds.clear();
    this.link.send({ t: 'result', id, ok, ...(ok ? { data: (outcome ?? null) as never } : { error: String(outcome || 'failed') }) });
  }

  private get boardInfo() {
    const { projectObj } = this.editor;
    return {
      projectid: projectObj?.id ?? null,
      title: projectObj?.title || document.title || null,
      focused: document.hasFocus(),
      visible: !document.hidden,
    };
  }

  private register(): void {
    const { origin, pathname } = location;
    const compturn = this.writings.current;
    // The rest of the address may hold the key of this window.
    this.link.send({ t: 'register', ...this.boardInfo, url: origin + pathname, ...(compturn && { compturn }), fileMode: isFile() });
  }

  /** Lets the agent make what automations make. Each window asks for one token, for which the user's sign-in suffices. */
  private async signInAutomations(): Promise<void> {
    const { username: email } = QZ_UserSession.getUser();
    if (isFile() || !email) return;
    const server = QZ_Global.getNodeServerURL();
    this.automationToken ??= this.askForToken(server);
    const token = await this.automationToken;
    if (token) this.link.send({ t: 'automation-auth', server, email, token });
  }

  private async askForToken(server: string): Promise<string | undefined> {
    const request = { method: 'POST', headers: { 'Content-Type': 'application/json' }, body: '{}', signal: AbortSignal.timeout(20_000) };
    try {
      const response = await fetchFromService(new URL('/call/api/automations/agenttoken', server).href, request);
      return (await response.json()).token;
    } catch {
      // The next connection tries again.
      this.automationToken = undefined;
      return undefined;
    }
  }

  /** When what it says has changed. */
  private sendState(): void {
    const state = { ...this.boardInfo, fileMode: isFile() };
    const told = JSON.stringify(state);
    if (!this.isConnected() || told === this.told) return;
    this.told = told;
    this.link.send({ t: 'state', ...state });
  }

  private follow(): void {
    this.dialog.updateDialogStatus();
    const isConnected = this.isConnected();
    // The service stores artifacts, and a file has none.
    const writes = (this.agentInfo?.writes ?? []).filter((each) => each !== 'QZ_Artifact_ID');
    if (qz_main.fileAsking) qz_main.fileAsking.aiCredits = { totalCredits: 0, availableCredits: 1, writes };
    if (isConnected !== this.wasConnected) (qz_main.hvoController as BoardAssistant | undefined)?.onLocalAgentStateChange();
    this.wasConnected = isConnected;
    // The agent hears first which board this is.
    queueMicrotask(() => this.events.dispatchEvent(new Event('change')));
    this.editor.redraw();
  }
}

const isFile = (): boolean => qz_main.FILEMODE === true;

declare global {
  interface QZ_Main {
    agentBridgeController?: AgentBridgeController;
  }

  interface QZ_AgentBridgeController extends AgentBridgeController {}
}
