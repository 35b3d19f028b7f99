import { createServer, type IncomingMessage } from 'node:http';
import { join } from 'node:path';
import { type WebSocket, WebSocketServer } from 'ws';
import { answerLocalRequest } from '#app/agents/start-agents.ts';
import { type BoardFrame, boardFrame } from '#contract/ai/board-frames.ts';
import { prove } from '#contract/ai/pairing-proof.ts';
import { application } from '#service/base/origins.ts';
import { Agent } from './Agent.ts';
import { Board } from './Board.ts';
import { Pairing } from './Pairing.ts';

interface Options {
  /** The folder in which paired boards are remembered, and what they have said. */
  readonly profile: string;
  /** Starts an agent in place of the model. */
  readonly command?: string | undefined;
  /** Starts a coding agent, for sessions in this folder. */
  readonly coding?: { readonly command: string; readonly folder: string } | undefined;
  tell(sentence: string): void;
}

/** Pictures come along in the frames. */
const mostBytes = 64 * 1024 * 1024;

/** Brings the user's own agent to the boards that are open on this machine. */
export class Bridge {
  private readonly server = createServer((request, response) => {
    answerLocalRequest(request, response, (given) => this.agent.tools.answer(given)).catch((error) => {
      this.options.tell(`A tool failed: ${error.stack}`);
      response.destroy();
    });
  });
  private readonly sockets = new WebSocketServer({ server: this.server, maxPayload: mostBytes, verifyClient: isFromApplication });
  private readonly pairing: Pairing;
  private readonly agent: Agent;
  private port = 0;

  constructor(private readonly options: Options) {
    this.pairing = new Pairing(options.profile, options.tell);
    this.agent = new Agent(options.command, join(options.profile, 'bridge-talks'), options.coding);
    this.sockets.on('connection', (socket) => this.serve(socket));
    // The server tells it too.
    this.sockets.on('error', () => {});
  }

  async listen(port: number): Promise<void> {
    await new Promise<void>((resolve, reject) => this.server.once('error', reject).listen(port, '127.0.0.1', resolve));
    this.port = port;
    this.agent.tools.origin = `http://127.0.0.1:${port}`;
    this.options.tell(
      `Boards on this machine reach ${await this.agent.describe()} now. Choose "Connect your own agent" under "Model Settings" beside Veka.`,
    );
    if (this.options.coding) this.options.tell(`Coding sessions work in ${this.options.coding.folder}`);
    this.pairing.showCode();
  }

  async close(): Promise<void> {
    this.agent.end();
    for (const socket of this.sockets.clients) socket.terminate();
    this.server.closeAllConnections();
    await new Promise((resolve) => this.server.close(resolve));
  }

  private serve(socket: WebSocket): void {
    const board = new Board(socket);
    socket.on('message', (data) => {
      const frame = readFrame(String(data));
      if (frame) void this.take(board, frame).catch((error) => this.options.tell(`A board's request failed: ${error.stack}`));
    });
    socket.on('error', () => {});
    socket.on('close', () => {
      board.leave();
      this.agent.leave(board);
    });
  }

  private async take(board: Board, frame: BoardFrame): Promise<void> {
    if (frame.t === 'hello') return this.greet(board, frame);
    if (frame.t === 'pair') {
      const begun = await this.pairing.begin(frame.word);
      return begun ? this.proveTo(board, begun, [frame.word, begun.word]) : board.send({ t: 'refused' });
    }
    if (frame.t === 'proof') {
      const { awaited } = board;
      board.awaited = undefined;
      const isRight = awaited !== undefined && frame.proof === awaited.proof && (awaited.keep?.() ?? true);
      return isRight ? this.letIn(board, awaited.secret) : board.send({ t: 'code' });
    }
    // A board that has not proved itself is not heard.
    if (board.secret) return this.agent.take(board, frame);
  }

  /** Another program could listen here while this one does not run, so a board says nothing to one that has not proved itself. */
  private async greet(board: Board, { name, word: theirs = '' }: Extract<BoardFrame, { t: 'hello' }>): Promise<void> {
    const secret = name && theirs && (await this.pairing.find(name));
    if (!secret) {
      this.pairing.showCode();
      return board.send({ t: 'code' });
    }
    return this.proveTo(board, { secret }, [theirs, crypto.randomUUID()]);
  }

  private async proveTo(
    board: Board,
    known: { readonly secret: string; keep?(): boolean },
    words: readonly [string, string],
  ): Promise<void> {
    const { secret } = known;
    board.awaited = { ...known, proof: await prove(secret, 'board', this.port, words) };
    board.send({ t: 'proof', proof: await prove(secret, 'program', this.port, words), word: words[1] });
  }

  private async letIn(board: Board, secret: string): Promise<void> {
    const agent = await this.agent.info();
    board.secret = secret;
    board.send({ t: 'paired', agent });
  }
}

/** Any web page can open a socket to this machine, but none hides where it comes from. */
const isFromApplication = ({ req }: { req: IncomingMessage }): boolean => req.headers.origin === application;

/** Nothing for what no board sends. */
function readFrame(text: string): BoardFrame | undefined {
  try {
    return boardFrame.safeParse(JSON.parse(text)).data;
  } catch {
    return undefined;
  }
}
