import { io } from 'socket.io-client';
import { isAnythingKept, wasStored } from '#common/kept/typing.ts';
import { QZ_Global } from '#common/QZ_Global.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { isInApplication } from '#common/shell.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { shortBreak } from '#common/utils/network.ts';
import { afterPaint } from '#common/utils/next-frame.ts';
import { ownTimeZone } from '#common/utils/time-zone.ts';
import { alert } from '#common/widgets/questions.ts';
import { handshakeRefusals, type JoinedRight, type JoinReply, joinString, mergeRule, type RoomMessage } from '#contract/rooms/room.ts';
import { renewWindowKey } from '#subjects/account/window-key.ts';
import { answerQueries } from '../generating/answering.ts';
import { answerReceivers } from '../generating/asking.ts';
import { hearPersonas } from '../generating/personas.ts';
import { hearProgress } from '../generating/progress.ts';
import type { RoomController } from './RoomController.ts';
import { receivers } from './receivers.ts';
import { mostAtEnd } from './set-back.ts';

/** The socket: it connects, joins the room of the project, and comes back after an outage. */
export const connectingOperations = {
  connect(): void {
    this.address = QZ_Global.roomServerURL();
    const socket = io(this.address, {
      forceNew: true,
      auth: (answer) => {
        const { username, password, company } = QZ_UserSession.getUser();
        answer({ username, password, company, timeZone: ownTimeZone(), takesPatches: true, mergesBy: mergeRule });
      },
      transports: ['websocket'],
      reconnectionDelay: 300,
      reconnectionDelayMax: 3000,
    });
    this.socket = socket;
    socket.on('connect', () => this.handleConnect());
    socket.on('connect_error', (error) => this.handleConnectError(error));
    socket.on('disconnect', (reason) => this.handleDisconnect(reason));
    socket.on('updatemsg', (name, message) => this.handleMessage(name, message));
    socket.on('presence', (presence) => this.showPresence(presence));
    socket.on('rights', (right) => this.handleRights(right));
    socket.on('dataname', (name) => {
      this.isSetBack ||= this.dataName !== '' && name !== this.dataName;
      this.dataName = name;
    });
    answerQueries(this);
    hearPersonas(this);
    hearProgress(this);
    this.editor.lifetime.addEventListener('abort', () => socket.disconnect(), { once: true });
    addEventListener('pagehide', () => this.keepKnown(mostAtEnd), { signal: this.editor.lifetime });
  },

  /** Joins the project's room, and asks for what was missed. */
  connectUser(): void {
    const { socket, editor } = this;
    const username = qz_main.PUBLIC ? guidGenerator() : QZ_UserSession.getUser().username;
    const name = joinString(this.sessionID, username, editor.projectObj?.id ?? '');
    if (!this.isNumbered) {
      socket?.emit('adduser', name);
      void this.resume(this.socketDisconnected);
      this.tellJoined();
    } else socket?.emit('adduser', name, (reply) => this.handleJoin(reply));
    if (qz_main.IDEAMODE && !qz_main.PUBLIC) void afterPaint().then(() => this.tellTimeZone());
  },

  tellTimeZone(): void {
    this.send('presencetz', { timeZone: ownTimeZone() });
  },

  handleJoin(reply: JoinReply): void {
    if ('refused' in reply) {
      this.loseAccess(reply.refused);
      // The user has lost the project while it was on its way here.
      if (!this.wasIn) this.editor.takeAwayPages(reply.refused);
      return;
    }
    this.forgetKnown();
    if (!this.wasIn) void this.compareKnown().catch(reportError);
    this.wasIn = true;
    this.isSetBack = false;
    this.refusal = '';
    this.followRole(reply);
    this.catchUp();
    this.tellJoined();
  },

  /** The user may do more or less than before, and stays in the room. */
  handleRights(right: JoinedRight): void {
    const couldEdit = this.editor.EDITOR;
    this.followRole(right);
    // What could not be saved before may be now.
    this.catchUp();
    // An Editor is told more than a Reviewer.
    if (couldEdit !== this.editor.EDITOR) this.askAnew();
  },

  tellJoined(): void {
    for (const { cmd, fields } of this.unheard.splice(0)) this.send(cmd, fields);
    if (!qz_main.PUBLIC) this.aiGetCredits();
    for (const { joined } of this.editor.features) joined?.(this.editor);
    if (qz_main.isBeginning) void renewWindowKey().catch(reportError);
    qz_main.isBeginning = false;
  },

  /** The project is open: from now on the window follows its room. */
  handleProjectLoaded(): void {
    this.projectloaded = true;
    if (this.socket?.connected) this.connectUser();
  },

  handleConnect(): void {
    this.firstopen = true;
    if (!this.projectloaded) return;
    if (this.socketDisconnected) this.sessionID = guidGenerator();
    this.connectUser();
    this.hideBanners();
    if (this.networkDisconnected) this.showOnlineBanner();
    if (this.socketDisconnected) this.askAnew();
    this.socketDisconnected = false;
    this.networkDisconnected = false;
    this.editor.redraw();
  },

  /** Asks for what an outage has kept from this window: a page that could not be fetched, and what the features have missed. */
  askAnew(): void {
    const { editor } = this;
    if (editor.page && editor.loadingProblem) void editor.viewPage(editor.page, true);
    for (const { reconnected } of editor.features) reconnected?.(editor);
  },

  handleConnectError({ message }: Error): void {
    if (message === 'auth_invalid' && isInApplication) {
      this.awaitSignIn();
      return;
    }
    if ((handshakeRefusals as readonly string[]).includes(message)) {
      if (!this.authRejected) void alert(refusal);
      this.authRejected = true;
      return;
    }
    this.handleOutage();
    // The service may have come back at another address.
    if (this.address === QZ_Global.roomServerURL()) return;
    this.socket?.disconnect();
    this.connect();
  },

  handleDisconnect(reason: string): void {
    console.info('Quazel RTC disconnected:', reason);
    this.isInStep = false;
    // The next service may be an older one.
    this.takePatches = false;
    this.unpacks = false;
    this.loseRequests();
    this.own.sendAgain();
    this.handleOutage();
    // The service ended it, and the socket would not come back by itself.
    if (reason === 'io server disconnect') setTimeout(() => this.socket?.connect(), 1000);
  },

  /** The socket tries again by itself. */
  handleOutage(): void {
    if (!this.newRealtime || !this.projectloaded || this.socketDisconnected) return;
    this.socketDisconnected = true;
    this.unheard = this.unheard.filter(({ isForNow }) => !isForNow);
    if (this.own.size > 0) this.editor.keepDraftsSoon();
    this.keepKnown();
    // Over a short break one works on.
    clearTimeout(this.breakTimer);
    this.breakTimer = window.setTimeout(() => {
      if (!this.socketDisconnected || navigator.onLine || this.networkDisconnected) return;
      this.networkDisconnected = true;
      this.showOfflineBanner();
    }, shortBreak);
    this.editor.redraw();
  },

  /** Hands a message from the room to the feature that it is for. */
  handleMessage(name: string, message: RoomMessage): void {
    // Some services send back what a window says, and name the one that has asked in what they answer it.
    if (message.sessionID === this.sessionID && !Object.hasOwn(answerReceivers, message.cmd)) return;
    receivers[message.cmd]?.(this, message as never, name);
    for (const feature of this.editor.features) feature.receivers?.[message.cmd]?.(message as never, name);
  },

  /** Tells the others that something was stored: they look at it again. Until this window is in the room, that waits. */
  announce(cmd: string, fields: object, isForNow = false): void {
    if (this.isInRoom && this.unheard.length === 0) this.send(cmd, fields);
    else this.unheard.push({ cmd, fields, isForNow });
  },

  /** Announces what begins or ends at this moment for all: after an outage that would come too late. */
  announceNow(cmd: string, fields: object): void {
    if (!this.socketDisconnected) this.announce(cmd, fields, true);
  },

  /** Sends a command that shows something or asks for it, now or never. */
  send(cmd: string, fields: object): void {
    if (this.socket?.connected) this.socket.emit('sendmsg', { ...fields, sessionID: this.sessionID, cmd });
  },

  /** From here on the service takes what this window says. It refuses whatever comes before the window has joined. */
  get isInRoom(): boolean {
    return this.projectloaded && this.socket?.connected === true;
  },

  /** A window shows its project before it is in the room: whoever asks that early waits, without a connection some seconds at most. */
  async firstJoin(signal?: AbortSignal): Promise<void> {
    const end = Date.now() + longestWait;
    const isOnItsWay = () =>
      this.socket?.connected ? !this.projectloaded && !this.editor.loadingProblem : !this.firstopen && Date.now() < end;
    while (this.socket && isOnItsWay() && !signal?.aborted) await new Promise((resolve) => setTimeout(resolve, 50));
  },

  /** Ends once this window has learnt what it has missed, or cannot reach the service or may not be in the room. */
  async whenInStep(signal: AbortSignal): Promise<void> {
    const isOnItsWay = () => !this.isInStep && !this.socketDisconnected && !this.authRejected && !this.refusal;
    while (isOnItsWay() && !signal.aborted) await new Promise((resolve) => setTimeout(resolve, 50));
  },

  /** Sends a message like `send`, and answers why the service has not taken it. One that only passes messages on never says. */
  async deliver(cmd: string, fields: object): Promise<string | undefined> {
    if (!this.isInRoom) await this.firstJoin();
    if (!this.socket?.connected) return 'There is no connection.';
    if (!this.isNumbered) return void this.send(cmd, fields);
    const sending = this.socket.timeout(15_000).emitWithAck('sendmsg', { ...fields, sessionID: this.sessionID, cmd });
    const reply = await sending.catch(() => ({ refused: 'The service did not answer.' }));
    if ('failed' in reply) return reply.failed;
    if ('refused' in reply) return reply.refused;
    if (isAnythingKept()) wasStored([{ now: JSON.stringify(fields) }]);
    return undefined;
  },
} satisfies ThisType<RoomController>;

const longestWait = 5000;

const refusal =
  "Couldn't authenticate this session with the Quazel realtime server. Live sync and Veka are unavailable until you reload the page.";
