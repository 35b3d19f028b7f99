/*
 * Takes the frames that boards send and answers them with one shared model, which is either a
 * command's agent or a model that is found. A table leads each frame to its method, and the
 * answers go back through the board under the id of the request. Chats belong to their connection
 * and are aborted when it goes. Component turns are kept by id instead, so that a board that
 * reconnects can fetch a result finished meanwhile. Coding sessions and automations are handed on
 * to their own classes.
 */
import type { AgentInfo } from '#contract/ai/agent-frames.ts';
import type { AssistantReply, Question } from '#contract/ai/assistant.ts';
import type { BoardFrame, Generation } from '#contract/ai/board-frames.ts';
import type { CodeRequest } from '#contract/ai/code-requests.ts';
import type { AIAnswer } from '#contract/ai/requests.ts';
import type { Talker } from '#service/ai/assistant/converse.ts';
import type { PageHands } from '#service/ai/assistant/PageHands.ts';
import { answerOnPage, type TurnPlace } from '#service/ai/assistant/page-turn.ts';
import { Model } from '#service/ai/model/Model.ts';
import { brandOf } from '#service/managers/brand-kits/brand-of.ts';
import { sentenceOf } from '#service/Refusal.ts';
import { AutomationWork } from './AutomationWork.ts';
import type { Board } from './Board.ts';
import { BoardTools } from './BoardTools.ts';
import { CommandModel } from './CommandModel.ts';
import { CodeSessions } from './code/CodeSessions.ts';
import { deskOf, readBoardPicture } from './desk.ts';
import { type AgentTurn, notForAgents } from './page-tools.ts';
import { TalkFiles } from './TalkFiles.ts';

type Frame<Name extends BoardFrame['t']> = Extract<BoardFrame, { t: Name }>;

type Receiver = (board: Board, frame: BoardFrame) => unknown;

/** A component's turn, which outlives the connection that has asked for it. */
interface Writing {
  /**
   * Not readonly: resume puts the new connection here while the turn goes on.
   */
  board: Board;
  readonly controller: AbortController;
  end?: Parameters<Board['send']>[0];
}

/** How long the end of a turn waits for its board to come back, in milliseconds. */
const patience = 15 * 60_000;
/**
 * How long an artifact waits for its answer, in milliseconds; after that the signal aborts and the
 * artifact gets an error.
 */
const artifactPatience = 80_000;

const noCodingAgent =
  'The bridge knows no coding agent. Start it with QZ_BRIDGE_CODE, which names the command of an agent that speaks the Agent Client Protocol.';

/** Answers boards with a model of the user, or with the agent that a command starts. */
export class Agent {
  private readonly model: Model;
  private readonly automations: AutomationWork;
  readonly tools = new BoardTools();
  private readonly memory: TalkFiles;
  /**
   * By the id of the request, and only while its answer is being made.
   */
  private readonly chats = new Map<string, { readonly board: Board; readonly controller: AbortController }>();
  /**
   * By the id of the request. An entry may outlast its work: it stays until its end is sent or the
   * patience has run out.
   */
  private readonly writings = new Map<string, Writing>();

  private readonly coding: CodeSessions<Board> | undefined;

  constructor(
    private readonly command: string | undefined,
    /** The folder in which conversations are remembered. */
    talks: string,
    /** Starts a coding agent, for sessions in this folder. */
    coding?: { readonly command: string; readonly folder: string },
  ) {
    const openTools = (window: () => Board, signal: AbortSignal) =>
      this.tools.open({
        // A getter, so each use asks for the board of that moment instead of holding the one from
        // the opening.
        get board() {
          return window();
        },
        signal,
        tell: () => {},
      });
    this.coding = coding && new CodeSessions<Board>({ ...coding, openTools });
    this.memory = new TalkFiles(talks);
    this.model = command ? new CommandModel(command) : new Model();
    this.automations = new AutomationWork(this.model);
  }

  async describe(): Promise<string> {
    const [model] = await this.model.list();
    if (this.command) return `your agent ${model}`;
    return model ? `the model ${model}` : 'no model yet: start Ollama or LM Studio, and it is found';
  }

  async info(): Promise<AgentInfo> {
    const [[name = ''], { agentWrites }] = await Promise.all([this.model.list(), import('#service/managers/ai/writing.ts')]);
    // An agent reads files, and somebody else may have made the artifact that asks: the service answers it then.
    return {
      artifactAi: !this.command,
      hasLocalAgent: name !== '',
      hasWorkspace: Boolean(this.command),
      codes: Boolean(this.coding),
      writes: [...agentWrites()],
      name,
    };
  }

  async take(board: Board, frame: BoardFrame): Promise<void> {
    // A frame whose name has no receiver is passed over in silence. The cast is needed because
    // TypeScript cannot tie a name looked up at run time to the type of its frame.
    await (this.receivers[frame.t] as Receiver | undefined)?.(board, frame);
  }

  private readonly receivers: { readonly [Name in BoardFrame['t']]?: (board: Board, frame: Frame<Name>) => unknown } = {
    register: (board, { fileMode = false, projectid, compturn }) => {
      // Project and mode are set before the turn is resumed.
      Object.assign(board, { isFile: fileMode, project: projectid ?? '' });
      if (compturn) this.resume(board, compturn);
    },
    state: (board, { fileMode = false }) => {
      board.isFile = fileMode;
    },
    result: (board, frame) => board.take(frame),
    chat: (board, frame) => this.chat(board, frame),
    generate: (board, frame) => this.generate(board, frame),
    forget: (board, { session }) => this.memory.forget(board.secret, session),
    cancel: (_board, { id }) => {
      // The id may be in either map, and an unknown one does nothing. Aborting only signals: the
      // entries are removed by chat and generate themselves as they end.
      this.chats.get(id)?.controller.abort();
      this.writings.get(id)?.controller.abort();
    },
    'automation-auth': (_board, { server, token }) => this.automations.signIn(server, token),
    'artifact-ai': (board, frame) => this.answerArtifact(board, frame),
    'code-open': (board, frame) => this.code(board, frame),
    'code-prompt': (board, frame) => this.code(board, frame),
    'code-answer': (board, frame) => this.code(board, frame),
    'code-stop': (board, frame) => this.code(board, frame),
    'code-close': (board, frame) => this.code(board, frame),
  };

  /** A conversation ends with its connection. */
  leave(board: Board): void {
    this.coding?.leave(board);
    // Writings are left alone here on purpose of the rule above: they go on and wait for the board
    // to return.
    for (const chat of this.chats.values()) if (chat.board === board) chat.controller.abort();
  }

  end(): void {
    this.coding?.endAll();
    this.automations.end();
    // Here the writings are stopped too, since no board can come back for them.
    for (const { controller } of [...this.chats.values(), ...this.writings.values()]) controller.abort();
  }

  private code(board: Board, request: CodeRequest): void {
    // Without a coding agent only the opening is answered, with an end that says why; the other
    // requests have no session to reach.
    if (this.coding) this.coding.take(board, board.project, request);
    else if (request.t === 'code-open') board.tellCode(request.sid, { e: 'end', error: noCodingAgent });
  }

  private async chat(board: Board, frame: Frame<'chat'>): Promise<void> {
    const { id, text, query } = frame;
    const controller = new AbortController();
    const { signal } = controller;
    // Entered before the first await, so a cancel that follows at once finds it.
    this.chats.set(id, { board, controller });
    try {
      // A frame with a query gets the whole assistant; one without is only text in and text out.
      const reply = query ? await this.converse(board, frame, query, signal) : { answer: await this.say(text, signal) };
      board.send({ t: 'chat-end', id, ok: true, reply });
    } catch (error) {
      // After a cancel or a lost connection nothing is reported.
      if (!signal.aborted) board.send({ t: 'chat-end', id, ok: false, error: explain(error) });
    } finally {
      this.chats.delete(id);
    }
  }

  private async converse(board: Board, frame: Frame<'chat'>, query: Question, signal: AbortSignal): Promise<AssistantReply> {
    const { model } = this;
    const { id, canDraw = false, user } = frame;
    const { attachedImageUrl: address, sessionid } = query;
    const tell: Talker['tell'] = ({ text, step }) => {
      if (step) board.send({ t: 'chat-step', id, step });
      if (text) board.send({ t: 'chat-text', id, text });
    };
    const data = { ...query, prompt: query.question };
    const asking = { model, data, signal, desk: deskOf(() => board, signal) };
    // The form is withheld where mayAsk says no. A question of 1,000 characters still passes, one
    // of 1,001 does not, and an imageChoice counts as chosen even when it is empty, as it is
    // compared with undefined.
    const without = mayAsk(query) ? [] : ['ask'];
    const place: TurnPlace = {
      isBoard: true,
      user,
      without,
      // A persona's own instructions come with the question.
      role: 'conceptBuilderId' in query ? 'persona' : 'assistant',
      brandFor: (writer) => brandOf(asking, writer),
      illustrate: async (asked, written) => (await import('#service/managers/ai/illustrating.ts')).illustrate(asked, asking, written),
      window: {
        // Object turns a missing result into an empty object, so the caller gets a fresh object
        // whatever the board answers.
        ask: async (name, fields) => ({ ...Object(await board.call('query', { name, query: { ...fields } }, signal)) }),
        tell: (step) => tell({ step }),
        picture: async () => (address ? readBoardPicture(board, address, signal) : undefined),
        canDraw,
      },
    };
    const talker = { model, signal, past: this.memory.of(board.secret, sessionid), tell };
    // A plain model answers on the page with the place as it is. An agent behind a command goes on
    // below, with tools opened for this one turn.
    if (!(model instanceof CommandModel)) return answerOnPage(talker, query, place);
    const turn: AgentTurn = { board, signal, tell: place.window.tell };
    const tools = this.tools.open(turn);
    // The tools are opened before there are any hands. This puts them into the same turn object
    // that the tools were given, so the turn must not be copied on the way.
    const lend = (hands: PageHands) => {
      turn.hands = hands;
    };
    const answer = answerOnPage({ ...talker, model: model.withTools(tools) }, query, {
      ...place,
      role: 'agent',
      without: [...notForAgents, ...without],
      lend,
    });
    // The tools are closed whether the answer succeeds or fails.
    return answer.finally(() => this.tools.close(tools));
  }

  /** Plain words to plain words. */
  private async say(words: string, signal: AbortSignal, instructions = ''): Promise<string> {
    let answer = '';
    // The answer is joined from the pieces of text; whatever else the model reports is left out.
    for await (const said of this.model.talk({ instructions, history: [{ role: 'user', content: words }], signal }))
      if (said.type === 'text') answer += said.text;
    return answer;
  }

  private async generate(board: Board, { id, request }: Frame<'generate'>): Promise<void> {
    const controller = new AbortController();
    const writing: Writing = { board, controller };
    this.writings.set(id, writing);
    try {
      // Success and failure are both stored as the end, because the board may be away at this
      // moment and ask for it later.
      writing.end = { t: 'generated', id, ok: true, answer: await this.write(writing, request) };
    } catch (error) {
      writing.end = { t: 'generated', id, ok: false, error: explain(error) };
    }
    // If the board is open, or the turn was cancelled, the end goes out and the entry is dropped.
    // Otherwise it is kept for 15 minutes, in which resume can deliver it. The board is read from
    // the writing, as it may have been replaced since the start. With unref the waiting timer does
    // not keep the process alive.
    if (controller.signal.aborted || writing.board.isOpen) {
      this.writings.delete(id);
      writing.board.send(writing.end);
    } else setTimeout(() => this.writings.delete(id), patience).unref();
  }

  private async write(writing: Writing, { cmd, comptype = '', aitype = '', data }: Generation): Promise<Omit<AIAnswer, 'cmd' | 'reqid'>> {
    const { answerComponentRequest: fillComponent, toolFor: tools } = await import('#service/managers/ai/writing.ts');
    const { signal } = writing.controller;
    // The desk asks for the board through a function, so after a reconnect it reaches the new one.
    const asking = { model: this.model, data: { reqid: '', ...data }, signal, desk: deskOf(() => writing.board, signal) };
    // A component is filled by its comptype; any other command picks its tool by aitype.
    return cmd === 'gencompdata' ? fillComponent(comptype, asking) : tools(aitype)(asking);
  }

  /** The board is back, and asks for its turn. */
  private resume(board: Board, id: string): void {
    const writing = this.writings.get(id);
    // Three cases follow. A turn still running only gets the new board, and generate sends the end
    // there. A finished one is sent now and forgotten. For an id that is not known, or no longer,
    // the board hears isUnknown.
    if (writing) writing.board = board;
    if (writing && !writing.end) return;
    this.writings.delete(id);
    board.send(writing?.end ?? { t: 'generated', id, ok: false, isUnknown: true });
  }

  private async answerArtifact(board: Board, { id, prompt, json }: Frame<'artifact-ai'>): Promise<void> {
    try {
      // This request is in neither map, so a cancel frame does not reach it; the time limit does.
      const answer = await this.say(prompt, AbortSignal.timeout(artifactPatience), json ? 'Answer with JSON and nothing else.' : '');
      board.send({ t: 'artifact-answer', id, answer });
    } catch (error) {
      board.send({ t: 'artifact-answer', id, error: explain(error) });
    }
  }
}

/** The longest wish about which a form asks first, in characters. */
const longestAsked = 1000;

/** Whether a form may ask first. A user who has chosen something already, or brings something along, has said what there is to say. */
const mayAsk = ({ question, skipIntake, imageChoice, attachedImageUrl, instructions, makes, reference }: Question): boolean =>
  question.length <= longestAsked && !(skipIntake || imageChoice !== undefined || attachedImageUrl || instructions || makes || reference);

const explain = (error: unknown): string => sentenceOf(error as Error);
