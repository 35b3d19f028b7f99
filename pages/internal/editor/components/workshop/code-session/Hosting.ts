import type { CodeEvent } from '#contract/ai/agent-frames.ts';
import type { Operations } from '#contract/powerups/code-session/operations.ts';
import {
  type MentionedItem,
  type QueuedPrompt,
  type Repository,
  readBoardItem,
  readItem,
  type Session,
  type SessionParticipant,
} from '#contract/powerups/code-session/record.ts';
import { isSame } from '#editor/model/values.ts';
import type { SessionAction, SharedSession } from './SharedSession.ts';

/** How long an agent may take until it is ready, in milliseconds; in the cloud a repository is fetched first. */
const READY_MS = { local: 60_000, cloud: 240_000 };
/** Words of an answer come often, and go on together. */
const wordsTogether = 80;
/** How many prompts are remembered that the agent's user has allowed. */
const mostAllowed = 50;
/** Updates the bridge. */
const bridgeUpdate: string = import.meta.env?.VITE_BRIDGE_UPDATE ?? 'npm run bridge';

type Ask = Operations['ask'];

/** The agent at work for a session, in the one window that runs it. */
export class Hosting {
  /** The agent runs here. */
  isHere = false;
  private hasPendingStart = false;
  private readyTimer: ReturnType<typeof setTimeout> | undefined;
  /** The items of the agent's messages and of its calls, by its own ids. */
  private readonly texts = new Map<string, string>();
  private readonly tools = new Map<string, string>();
  /** What the agent wants to know, as it has said it in this window. */
  private readonly asked = new Map<string, Ask>();
  /** The ids of the prompts that were taken: one may come twice. */
  private readonly prompts = new Set<string>();
  private words: { readonly item: string; add: string } | undefined;
  private wordsTimer: ReturnType<typeof setTimeout> | undefined;
  /** Counts the agents that were opened: what an earlier one says is lost. */
  private opened = 0;
  /** Counts what this one has said. */
  private heard = 0;

  constructor(private readonly session: SharedSession) {}

  private get live(): Session {
    return this.session.readState();
  }

  /** Starts the session on the bridge of this user, who becomes the host. */
  async startLocal(): Promise<void> {
    const { session } = this;
    const { place } = session;
    if (!place.canEdit || this.isHere) return;
    if (!place.isBridgeConnected) {
      this.hasPendingStart = true;
      place.connect();
      return;
    }
    if (!place.hasWorkspace) {
      // Once it was started anew, the session begins.
      this.hasPendingStart = true;
      place.tell('Your bridge knows no coding agent. Start it with QZ_BRIDGE_CODE, which names the command of one.');
      return;
    }
    this.hasPendingStart = false;
    // What the host has not stored yet is not lost.
    if (session.hostOnline && !session.isHost && place.signal) await session.sync();
    const { mode, host, status } = this.live;
    const { me } = place;
    if (!place.canEdit || this.isHere) return;
    if (mode === 'local' && host && host.key !== me.key) session.commit('host', { host: me }, 's');
    else if (mode !== 'local' || status === 'new' || status === 'ended') session.commit('start', { mode: 'local', host: me }, 's');
    this.openEngine();
  }

  startCloud(repo: Repository): void {
    const { place } = this.session;
    if (!place.canEdit || this.isHere) return;
    this.session.commit('start', { mode: 'cloud', host: place.me, repo }, 's');
    this.openEngine();
  }

  openEngine(): void {
    const { session, live } = this;
    const { mode, claudeSessionId: resume = null, repo = null } = live;
    const opened = ++this.opened;
    const again = this.isHere && { heard: this.heard };
    this.isHere = true;
    this.heard = 0;
    this.texts.clear();
    this.tools.clear();
    this.asked.clear();
    const { place } = session;
    const hear = (event: CodeEvent) => {
      if (opened !== this.opened) return;
      this.heard++;
      // The agent was ended while it started.
      if (this.isHere) this.take(event);
      else if (event.e === 'ready') this.close();
    };
    this.isHere = mode !== undefined && place.engineOf(mode)?.openCodeSession(place.cid, { resume, repo, ...again }, hear) === true;
    place.consent = { ...place.consent, session: markOf(live) };
    if (this.isHere) {
      this.awaitReady(mode === 'cloud' ? cloudIsAway : `${oldBridge}${bridgeUpdate}`);
      session.doEarly();
    }
    place.redraw();
  }

  /** The host comes back to the board. In several windows at once they choose one. */
  resumeIfHost(): void {
    const { session } = this;
    const { live, place, isHost, isSyncing } = session;
    if (!live?.mode || !isHost || this.isHere || isSyncing || !place.canEdit) return;
    if (live.status === 'ended' || live.status === 'new' || place.consent.session !== markOf(live)) return;
    if (live.mode === 'local' && !(place.isBridgeConnected && place.hasWorkspace)) return;
    if (session.isOnlyWindow) this.openEngine();
  }

  /** The bridge has come or gone. */
  followBridge(): void {
    const { place } = this.session;
    const { mode } = this.live;
    if (place.isBridgeConnected && this.hasPendingStart) void this.startLocal();
    else if (mode !== 'local') return;
    else if (!this.isHere) this.resumeIfHost();
    else if (place.isBridgeConnected) this.openEngine();
    else this.awaitReady('The connection to the agent was lost.');
  }

  /** The room was lost for a while, and with it the way to an agent of the service. */
  followService(): void {
    if (this.isHere && this.live.mode === 'cloud') this.openEngine();
  }

  /** Somebody else runs the agent now, or the component has gone: this one ends. */
  leave(): void {
    if (!this.isHere) return;
    this.isHere = false;
    this.close();
    this.session.place.redraw();
  }

  private close(): void {
    this.forgetWaiting();
    this.send({ op: 'close', sid: this.session.place.cid });
  }

  private forgetWaiting(): void {
    clearTimeout(this.readyTimer);
    clearTimeout(this.wordsTimer);
    this.readyTimer = this.wordsTimer = this.words = undefined;
  }

  private send(message: Parameters<QZ_AgentBridgeController['sendCodeSession']>[0]): void {
    const { live, place } = this.session;
    if (live?.mode) place.engineOf(live.mode)?.sendCodeSession(message);
  }

  private awaitReady(problem: string): void {
    clearTimeout(this.readyTimer);
    this.readyTimer = setTimeout(() => this.fail(problem), READY_MS[this.live.mode ?? 'local']);
  }

  private fail(text: string): void {
    if (!this.isHere) return;
    this.flushWords();
    this.isHere = false;
    this.close();
    this.session.commit('error', { fatal: true, text }, 'e');
  }

  // What the users want

  /** `isHost` is true for the user of this window alone, whose machine the agent works on. */
  handle(action: SessionAction, sender: SessionParticipant, isHost: boolean): void {
    const { session, live } = this;
    const { cid: sid } = session.place;
    if (action.a === 'prompt') {
      const text = String(action.text ?? '').trim();
      const id = /^q[\w-]{10,60}$/.test(action.id ?? '') ? String(action.id) : `q${crypto.randomUUID()}`;
      const mentions = [action.mentions ?? []]
        .flat()
        .slice(0, 40)
        .map((item) => readBoardItem(Object(item)));
      if (!text || this.prompts.has(id)) return;
      this.prompts.add(id);
      session.wasHeard([id]);
      const prompt: QueuedPrompt = { id, by: sender, text, mentions, ...(!isHost && { approved: false }) };
      if (isHost) this.allow(prompt);
      session.commit('queue', { prompt });
    } else if (action.a === 'context-add') session.commit('pin', { c: readBoardItem(Object(action.c)) });
    else if (action.a === 'context-remove') session.commit('unpin', { cid: String(action.cid) });
    else if (action.a === 'approve' && isHost) this.approve(action.qid);
    else if (action.a === 'withdraw') this.withdraw(action.qid, sender, isHost);
    else if (action.a === 'answer') this.answer(action, sender, isHost);
    else if (action.a === 'stop' && live.status === 'running') this.send({ op: 'stop', sid });
    else if (action.a === 'end' && isHost) {
      this.flushWords();
      session.commit('end', {});
      this.leave();
    }
    this.pump();
  }

  private approve(qid: string): void {
    const prompt = this.live.queue.find(({ id }) => id === qid);
    if (!prompt) return;
    this.allow(prompt);
    this.session.commit('approve', { qid });
  }

  /** The user of this window has written it, or has read it. */
  allow(prompt: Pick<QueuedPrompt, 'id' | 'text'>): void {
    const { place } = this.session;
    const prompts = [...place.consent.prompts, wordsOf(prompt)].slice(-mostAllowed);
    place.consent = { ...place.consent, prompts };
  }

  private withdraw(qid: string, sender: SessionParticipant, isHost: boolean): void {
    const prompt = this.live.queue.find(({ id }) => id === qid);
    if (!prompt || !(isHost || prompt.by.key === sender.key)) return;
    this.session.commit('withdraw', { qid });
    if (prompt.by.key !== sender.key) this.session.notify(prompt.by, `${sender.name} has not taken your prompt.`);
  }

  private answer(
    { reqId, behavior, scope, answers }: Extract<SessionAction, { a: 'answer' }>,
    sender: SessionParticipant,
    isHost: boolean,
  ): void {
    const { session } = this;
    // Until it is ready again, the agent tells anew what it asks, and then takes the answer. A user who answers elsewhere insists.
    if (this.readyTimer) return;
    const asked = this.asked.get(reqId);
    // What happens on this machine is for its user alone to allow.
    if (!asked || (asked.kind !== 'question' && !isHost)) return;
    if (!this.shows(asked)) {
      this.ask(asked);
      return;
    }
    this.asked.delete(reqId);
    session.forgetAnswer(reqId);
    const isAllowed = behavior === 'allow';
    const isQuestion = asked.kind === 'question';
    const given = isQuestion && isAllowed ? { answers: textsOnly(answers) } : {};
    const kept = !isQuestion && isAllowed && scope === 'session' ? { scope } : {};
    const state = !isAllowed ? 'denied' : isQuestion ? 'answered' : 'allowed';
    this.send({ op: 'answer', sid: session.place.cid, reqId, behavior: isAllowed ? 'allow' : 'deny', ...kept, ...given });
    session.commit('answered', { reqId, state, by: sender.name, ...kept, ...given });
  }

  /** Sends the next prompt, when the agent can take one. */
  pump(): void {
    if (!this.isHere || this.readyTimer) return;
    const { queue, status, items, mode } = this.live;
    // What is said without a connection would be lost.
    if (!mode || !this.session.place.engineOf(mode)?.isConnected()) return;
    if (status !== 'idle' || items.some((item) => item.k === 'ask' && item.state === 'open')) return;
    const next = queue.find(({ approved }) => approved !== false);
    if (!next) return;
    const text = this.composePrompt(next);
    this.session.commit('sent', { qid: next.id, by: next.by, text: next.text, at: Date.now() }, 'p');
    this.send({ op: 'prompt', sid: this.session.place.cid, text });
  }

  /** A command of the agent goes alone. */
  composePrompt({ text, by, mentions }: Pick<QueuedPrompt, 'text' | 'mentions'> & { readonly by?: SessionParticipant }): string {
    const words = text.trim();
    if (words.startsWith('/')) return words;
    const named = new Map<string, MentionedItem>();
    for (const item of [...this.live.context, ...mentions]) if (item?.cid && !named.has(item.cid)) named.set(item.cid, item);
    const items = Array.from(named.values(), ({ label, type, cid }) => `"${label}" (${type}, component id ${cid})`);
    const about =
      items.length > 0 ? `\n\nBoard items in context, read them with the quazel board tools when relevant: ${items.join('; ')}` : '';
    return `${by?.name ? `${by.name}: ` : ''}${words}${about}`;
  }

  // What the agent does

  private take(event: CodeEvent): void {
    const { session } = this;
    if (event.e !== 'text') this.flushWords();
    if (event.e === 'text') this.write(event.id, event.add);
    else if (event.e === 'ready') this.begin(event);
    else if (event.e === 'commands') session.commit('commands', { commands: event.commands });
    else if (event.e === 'tool') {
      const { e: _, id: toolId, ...given } = event;
      session.commit('tool', { item: this.itemOf(toolId), toolId, ...given } as never);
    } else if (event.e === 'ask') {
      const { e: _, ...ask } = event;
      this.asked.set(ask.reqId, ask);
      // An answer may have been lost with the connection: then it is asked again.
      if (this.shows(ask)) session.giveAnswer(ask.reqId);
      else this.ask(ask);
    } else if (event.e === 'unasked') {
      this.asked.delete(event.reqId);
      session.commit('answered', { reqId: event.reqId, state: 'stale' });
    } else if (event.e === 'result') {
      const { ok, interrupted, durationMs, error } = event;
      if (error) session.commit('error', { fatal: false, text: error }, 'e');
      session.commit('result', { ok, interrupted, durationMs });
      this.pump();
    } else if (event.e === 'moved') {
      this.forgetWaiting();
      this.isHere = false;
      session.yield();
      session.place.redraw();
    } else this.fail(event.error ?? 'The agent has ended.');
  }

  /** Every Editor can write what stands on the board. So the agent's own words count, and whoever has answered others answers again. */
  private ask(ask: Ask): void {
    this.session.forgetAnswer(ask.reqId);
    this.session.commit('ask', ask);
  }

  private shows(ask: Ask): boolean {
    const shown = this.live.items.find((item) => item.k === 'ask' && item.reqId === ask.reqId && item.state === 'open');
    return shown !== undefined && isSame(shown, readItem({ ...ask, id: shown.id, k: 'ask', state: 'open' }));
  }

  private begin({ session: claudeSessionId, name, isRunning, open }: Extract<CodeEvent, { e: 'ready' }>): void {
    clearTimeout(this.readyTimer);
    this.readyTimer = undefined;
    const { session, live } = this;
    const before = live.items.length > 0 ? live.claudeSessionId : undefined;
    if (live.claudeSessionId !== claudeSessionId) session.commit('agent', { claudeSessionId });
    if (live.status === 'running' && !isRunning) session.commit('result', { ok: false, interrupted: true, durationMs: 0 });
    if (live.status !== 'running' && isRunning) session.commit('busy', {});
    for (const item of live.items)
      if (item.k === 'ask' && item.state === 'open' && !open.includes(item.reqId))
        session.commit('answered', { reqId: item.reqId, state: 'stale' });
    for (const prompt of live.queue)
      if (prompt.approved !== false && !session.place.consent.prompts.includes(wordsOf(prompt))) session.commit('hold', { qid: prompt.id });
    const who = name || 'The agent';
    if (!before) session.commit('sys', { text: `${who} is ready.` });
    else if (before !== claudeSessionId) session.commit('sys', { text: `${who} begins anew, and does not know what was said before.` });
    this.pump();
  }

  /** Finds the item of a tool's call. After a reload only the transcript knows it. */
  private itemOf(toolId: string): string {
    const known = this.tools.get(toolId) ?? this.live.items.findLast((item) => item.k === 'tool' && item.toolId === toolId)?.id;
    const item = known ?? `t${crypto.randomUUID()}`;
    this.tools.set(toolId, item);
    return item;
  }

  private write(message: string, add: string): void {
    const item = this.texts.get(message) ?? `m${crypto.randomUUID()}`;
    this.texts.set(message, item);
    if (this.words && this.words.item !== item) this.flushWords();
    this.words ??= { item, add: '' };
    this.words.add += add;
    this.wordsTimer ??= setTimeout(() => this.flushWords(), wordsTogether);
  }

  private flushWords(): void {
    clearTimeout(this.wordsTimer);
    this.wordsTimer = undefined;
    const { words } = this;
    this.words = undefined;
    if (words && this.isHere) this.session.commit('text', words);
  }
}

/** Names who works for whom, and where, to tell whether a consent is still for that. */
const markOf = ({ taken, mode, repo }: Session): string => [taken?.id, mode, repo?.fullName].join(' ');
const wordsOf = ({ id, text }: Pick<QueuedPrompt, 'id' | 'text'>): string => `${id} ${text}`;

const textsOnly = (answers: unknown): Record<string, string> =>
  Object.fromEntries(Object.entries(Object(answers)).map(([question, answer]) => [question, String(answer)]));

const cloudIsAway = 'Cloud sessions are not available right now. Try again later.';
const oldBridge = 'Your Quazel bridge is too old for Claude Code Session. Update it with: ';
