/*
 * Runs a coding agent as a child process and translates between the Agent Client Protocol on its
 * pipes and the events given to `tell`. `start` has to set a session before a prompt has any
 * effect; prompts then run one after another through a queue. During a turn, updates become text,
 * tool and plan events, while questions of the agent wait in `open` until an answer, a stop or the
 * end settles them. `startedAt` says whether a turn runs, and `hasEnded` keeps the end from being
 * told twice.
 */
import type { ChildProcess } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { existsSync, lstatSync, realpathSync } from 'node:fs';
import { basename, dirname, join, resolve, sep } from 'node:path';
import { Readable, Writable } from 'node:stream';
import { setTimeout } from 'node:timers/promises';
import {
  type ClientConnection,
  type CreateElicitationRequest,
  type CreateElicitationResponse,
  client,
  type InitializeResponse,
  type McpServer,
  methods,
  type NewSessionResponse,
  ndJsonStream,
  PROTOCOL_VERSION,
  type PromptResponse,
  type RequestPermissionRequest,
  type RequestPermissionResponse,
  type SessionNotification,
  type ToolCall,
  type ToolCallUpdate,
} from '@agentclientprotocol/sdk';
import type { CodeEvent } from '#contract/ai/agent-frames.ts';
import type { CodeRequest } from '#contract/ai/code-requests.ts';
import { cutText } from '#contract/cut-text.ts';
import { taskQueue } from '#contract/task-queue.ts';
import { endCommand, startCommand } from '../user-command.ts';
import { questionsOf } from './questions.ts';
import { pathsOf, shownCall, withUpdate } from './tool-calls.ts';

type Answer = Extract<CodeRequest, { t: 'code-answer' }>;
type Ask = Extract<CodeEvent, { e: 'ask' }>;

interface Options {
  /** Starts the agent, which speaks the Agent Client Protocol on its standard input and output. */
  readonly command: string;
  /**
   * The working directory of the agent, and the border within which edits can be allowed together.
   */
  readonly folder: string;
  /** The address of the board's tools; empty for none. */
  readonly tools: string;
  tell(event: CodeEvent): void;
}

/**
 * A question that waits for its user. The whole event is kept, so that `describe` can show it
 * again to another window.
 */
interface Open {
  readonly ask: Ask;
  /** Answers the question; without an answer it is cancelled. */
  settle(answer?: Answer): void;
}

/** A coding agent at work in a folder, for one session. */
export class CodeAgent {
  private readonly process: ChildProcess;
  private readonly connection: ClientConnection;
  /**
   * Keyed by `reqId`. Settling a question removes it, so a second answer to it finds nothing.
   */
  private readonly open = new Map<string, Open>();
  /** What may be done without a question until this agent ends. */
  private readonly allowed = new Set<string>();
  /** The tools of the running turn, as far as they are known. */
  private readonly calls = new Map<string, ToolCallUpdate>();
  /** The message that it writes. */
  private message = '';
  private commands: Extract<CodeEvent, { e: 'commands' }>['commands'] = [];
  private session = '';
  private name = '';
  /**
   * When the running turn began, by `performance.now()`; 0 while none runs.
   */
  private startedAt = 0;
  private readonly queue = taskQueue();
  private problem = '';
  private hasEnded = false;

  constructor(private readonly options: Options) {
    const { command, folder } = options;
    const agent = startCommand(command, { cwd: folder });
    const { stdin, stdout, stderr } = agent;
    this.process = agent;
    // Writing to a process that has gone raises an error on this stream, and without a listener
    // that would end the whole program. The end itself is noticed by the listeners below.
    stdin.on('error', () => {});
    stderr.setEncoding('utf8').on('data', (text: string) => {
      // Only the last 500 characters are kept, however much the agent writes, as just the last
      // line is used.
      this.problem = (this.problem + text).slice(-500);
    });
    this.process.once('error', ({ message }) => this.finish(message));
    // `close` comes after the output streams have ended, so the last words of the agent are in by
    // now. If it wrote "Loading" and then "No such model", the reason is "No such model".
    this.process.once('close', () => this.finish(this.problem.trim().split('\n').at(-1) || 'It gives no reason.'));
    this.connection = client({ name: 'quazel' })
      .onRequest(methods.client.session.requestPermission, ({ params }) => this.askPermission(params))
      .onRequest(methods.client.elicitation.create, ({ params }) => this.askQuestions(params))
      .onNotification(methods.client.session.update, ({ params }) => this.take(params))
      .connect(ndJsonStream(Writable.toWeb(stdin), Readable.toWeb(stdout) as ReadableStream<Uint8Array>));
  }

  get isRunning(): boolean {
    return this.startedAt > 0;
  }

  /** Begins a session, or goes on with one, where the agent still has that. */
  async start(resume: string | null): Promise<void> {
    try {
      const { agent } = this.connection;
      // This has to come first: the capabilities in the answer decide whether the board's tools
      // are passed on and how a session can be resumed. The agent is offered neither files nor a
      // terminal of this client, but it may ask questions by form.
      const answer = await agent.request(methods.agent.initialize, {
        protocolVersion: PROTOCOL_VERSION,
        clientInfo: { name: 'quazel', title: 'Quazel', version: '1' },
        clientCapabilities: { fs: { readTextFile: false, writeTextFile: false }, terminal: false, elicitation: { form: {} } },
      });
      const { agentInfo } = answer;
      this.name = agentInfo?.title || agentInfo?.name || '';
      const place = { cwd: this.options.folder, mcpServers: this.serversFor(answer) };
      // If resuming fails or is not supported, a new session is begun instead, so its id can
      // differ from the one asked for.
      const isResumed = resume !== null && (await this.resume(answer, { ...place, sessionId: resume }));
      this.session = isResumed ? resume : (await agent.request<NewSessionResponse>(methods.agent.session.new, place)).sessionId;
      this.options.tell(this.ready);
    } catch (error) {
      // One that has ended says why a moment later.
      await setTimeout(500);
      // If the process has closed during the wait, its own reason was told already and this one is
      // dropped.
      this.finish((error as Error).message);
      this.end();
    }
  }

  /** What a window has to know that shows it from now on. It may know some of it already. Nothing before the agent is ready. */
  describe(): CodeEvent[] {
    if (!this.session) return [];
    // The calls of the last turn are still here after its end, as they are cleared only when the
    // next begins. Text and plans are not kept, so a window can't get them from here.
    const calls = Array.from(this.calls.keys(), (call) => this.eventOf(call));
    const asks = Array.from(this.open.values(), ({ ask }) => ask);
    return [this.ready, { e: 'commands', commands: this.commands }, ...calls, ...asks];
  }

  /** Begins a turn, once the present one has ended. */
  prompt(text: string): void {
    void this.queue(() => this.run(text));
  }

  private async run(text: string): Promise<void> {
    // Checked when the turn comes up, not when it is queued, because the agent may have ended in
    // between. A prompt that comes up before there is a session is dropped.
    if (this.hasEnded || !this.session) return;
    // Set before the request goes out, since `take` ignores messages and tools while this is 0.
    this.startedAt = performance.now();
    this.calls.clear();
    this.endMessage();
    const { agent } = this.connection;
    const asked = agent.request(methods.agent.session.prompt, { sessionId: this.session, prompt: [{ type: 'text', text }] });
    // A failed request becomes a result with its error, so the board sees the turn end and the
    // queue can go on.
    const end = await asked.then(endOf, (error: Error) => ({ ok: false, interrupted: false, error: error.message }));
    // No result follows an end: `finish` has told the board, or `end` was called from outside.
    if (this.hasEnded) return;
    const durationMs = Math.round(performance.now() - this.startedAt);
    // From here on, late updates are ignored. Questions still open are withdrawn before the result
    // is told.
    this.startedAt = 0;
    this.cancelQuestions();
    this.options.tell({ e: 'result', durationMs, ...end });
  }

  answer(answer: Answer): void {
    this.open.get(answer.reqId)?.settle(answer);
  }

  /** Ends the running turn. */
  stop(): void {
    if (!this.isRunning) return;
    // This is only a notification. The turn ends for the board when the prompt request returns, so
    // `startedAt` stays as it is. Open questions are cancelled at once, or the agent could go on
    // waiting for them.
    void this.connection.agent.notify(methods.agent.session.cancel, { sessionId: this.session });
    this.cancelQuestions();
  }

  end(): void {
    // Set first, so that questions are cancelled without telling the board, and the closing
    // process is not reported as having ended by itself.
    this.hasEnded = true;
    this.cancelQuestions();
    this.connection.close();
    endCommand(this.process);
  }

  private get ready(): CodeEvent {
    const { session, name, isRunning } = this;
    return { e: 'ready', session, name, isRunning, open: [...this.open.keys()] };
  }

  private serversFor({ agentCapabilities }: InitializeResponse): McpServer[] {
    const { tools: url } = this.options;
    // The tools are reached over HTTP, so an agent that does not announce support for that gets
    // none.
    return url && agentCapabilities?.mcpCapabilities?.http ? [{ type: 'http', name: 'quazel', url, headers: [] }] : [];
  }

  private async resume({ agentCapabilities }: InitializeResponse, earlier: { cwd: string; mcpServers: McpServer[]; sessionId: string }) {
    const { agent } = this.connection;
    const canResume = Boolean(agentCapabilities?.sessionCapabilities?.resume);
    if (!canResume && !agentCapabilities?.loadSession) return false;
    try {
      // Resuming is preferred to loading, as it does not repeat the conversation.
      if (canResume) await agent.request(methods.agent.session.resume, earlier);
      // `load` repeats all that was said, which the board has already.
      else await agent.request(methods.agent.session.load, earlier);
      return true;
    } catch {
      return false;
    }
  }

  private take({ update }: SessionNotification): void {
    // Commands may arrive outside of a turn, so they are handled before the check below.
    if (update.sessionUpdate === 'available_commands_update') this.tellCommands(update.availableCommands);
    // What still comes of an earlier turn is over.
    if (!this.isRunning) return;
    if (update.sessionUpdate === 'agent_message_chunk') {
      if (update.content.type === 'text') this.say(update.content.text, update.messageId ?? '');
    } else if (update.sessionUpdate === 'tool_call' || update.sessionUpdate === 'tool_call_update') this.follow(update);
    else if (update.sessionUpdate === 'plan') {
      const done = update.entries.filter(({ status }) => status === 'completed').length;
      const marks = { completed: '☑', in_progress: '▸', pending: '☐' };
      const lines = update.entries.map(({ status, content }) => `${marks[status]} ${content}`);
      const { length } = update.entries;
      this.endMessage();
      // With one of three entries completed, this says "1 of 3 done" and `ok` stays null; it
      // becomes true only at three of three.
      const shown = { summary: `${done} of ${length} done`, output: lines.join('\n'), ok: done === length ? true : null };
      // The id stays the same during one turn, so a later plan belongs to the same entry, and the
      // next turn gets its own.
      this.options.tell({ e: 'tool', id: `plan ${this.startedAt}`, name: 'Plan', ...shown });
    }
  }

  private tellCommands(commands: readonly { readonly name: string; readonly description: string }[]): void {
    // At most 300 commands are passed on. A name such as "init" becomes "/init", and one that has
    // its slash keeps it.
    this.commands = commands.slice(0, 300).map(({ name, description }) => ({
      lead: name.startsWith('/') ? name : `/${name}`,
      description: cutText(description, 300),
      builtin: false,
    }));
    this.options.tell({ e: 'commands', commands: this.commands });
  }

  /**
   * Pieces with the same message id share one event id, such as "m1#" and a random part. Once
   * `endMessage` has emptied it, even "m1" gets a new random part, so text after a tool does not
   * join the text before it.
   */
  private say(add: string, message: string): void {
    // A tool that ran in between has ended what was written before.
    if (!this.message.startsWith(`${message}#`)) this.message = `${message}#${randomUUID()}`;
    this.options.tell({ e: 'text', id: this.message, add });
  }

  private endMessage(): void {
    this.message = '';
  }

  private follow(update: ToolCall | ToolCallUpdate): void {
    const { toolCallId: id } = update;
    // Only a call that is new ends the message; further news of a known one may arrive while text
    // is being written.
    if (!this.calls.has(id)) this.endMessage();
    this.calls.set(id, withUpdate(this.calls.get(id), update));
    this.options.tell(this.eventOf(id));
  }

  private eventOf(id: string): CodeEvent {
    return { e: 'tool', id, ...shownCall(this.calls.get(id) ?? { toolCallId: id }, this.options.folder) };
  }

  private async askPermission({ toolCall, options }: RequestPermissionRequest): Promise<RequestPermissionResponse> {
    const call = withUpdate(this.calls.get(toolCall.toolCallId), toolCall);
    const { name: tool, input, summary, output } = shownCall(call, this.options.folder);
    // Takes the first kind that the agent offers, in the order given. If "allow_once" is missing,
    // "allow_always" is chosen; if both are, the request is cancelled.
    const choose = (...kinds: string[]): RequestPermissionResponse => {
      const option = kinds.flatMap((kind) => options.find((each) => each.kind === kind) ?? [])[0];
      return { outcome: option ? { outcome: 'selected', optionId: option.optionId } : { outcome: 'cancelled' } };
    };
    // What was allowed for the session is remembered here, and ends with it: an agent may remember it for good.
    const allow = () => choose('allow_once', 'allow_always');
    // The key under which a permission is remembered: "edit" for edits within the folder, or "run"
    // with the exact command. It is empty for anything else, which is therefore asked each time.
    const same = call.kind === 'edit' ? editOf(call, this.options.folder) : call.kind === 'execute' ? `run ${commandOf(call)}` : '';
    if (same && this.allowed.has(same)) return allow();
    const isPlan = call.kind === 'switch_mode';
    // `Object` turns a missing input into an empty object, so reading `plan` from it can't throw.
    const plan = typeof Object(call.rawInput).plan === 'string' ? Object(call.rawInput).plan : output;
    const answer = await this.ask({
      kind: isPlan ? 'plan' : 'permission',
      tool,
      input: isPlan ? { plan } : input,
      summary,
      description: call.title ?? '',
    });
    if (!answer) return { outcome: { outcome: 'cancelled' } };
    if (answer.behavior === 'deny') return choose('reject_once', 'reject_always');
    if (answer.scope === 'session' && same) this.allowed.add(same);
    return allow();
  }

  private async askQuestions(request: CreateElicitationRequest): Promise<CreateElicitationResponse> {
    const questions = questionsOf(request);
    if (!questions) return { action: 'decline' };
    // `field` and `read` stay here, as they are needed only to turn the answers into the form's
    // content.
    const shown = questions.map(({ header, question, options, multiSelect }) => ({
      header,
      question,
      multiSelect,
      options: options.map(({ label, description }) => ({ label, description })),
    }));
    const answer = await this.ask({
      kind: 'question',
      tool: 'Question',
      input: { questions: shown },
      summary: '',
      description: request.message,
    });
    if (!answer) return { action: 'cancel' };
    const { answers } = answer;
    if (answer.behavior === 'deny' || !answers) return { action: 'decline' };
    // Answers come keyed by the text of the question and go back keyed by the form's field. A
    // question without an answer is read as an empty text.
    const content = questions.map(({ field, question, read }) => [field, read(answers[question] ?? '')] as const);
    return { action: 'accept', content: Object.fromEntries(content) };
  }

  private ask(asked: Omit<Ask, 'e' | 'reqId'>): Promise<Answer | undefined> {
    const ask: Ask = { e: 'ask', reqId: randomUUID(), ...asked };
    this.endMessage();
    return new Promise((resolve) => {
      const settle = (answer?: Answer) => {
        this.open.delete(ask.reqId);
        resolve(answer);
      };
      // Registered before it is told, so that even an immediate answer finds it.
      this.open.set(ask.reqId, { ask, settle });
      this.options.tell(ask);
    });
  }

  private cancelQuestions(): void {
    for (const { ask, settle } of [...this.open.values()]) {
      settle();
      if (!this.hasEnded) this.options.tell({ e: 'unasked', reqId: ask.reqId });
    }
  }

  /** Tells the board that the agent has ended by itself. */
  private finish(reason: string): void {
    // A failed spawn, a closed process and a failed start can all lead here; only the first gives
    // the reason.
    if (this.hasEnded) return;
    this.hasEnded = true;
    this.cancelQuestions();
    this.options.tell({ e: 'end', error: `The agent has ended. ${reason}` });
  }
}

/** Edits are allowed together, except of files elsewhere on this machine, or of none that the agent names. */
function editOf(call: ToolCallUpdate, folder: string): string {
  // The separator keeps "/w-old/a" from counting as within "/w". The folder is resolved too, since
  // `placeOf` gives real paths.
  const isWithin = (path: string) => placeOf(resolve(folder, path)).startsWith(realpathSync(folder) + sep);
  const paths = pathsOf(call);
  // `every` is true for an empty list, hence the check that a path is named at all.
  return paths.length > 0 && paths.every(isWithin) ? 'edit' : '';
}

/** Where a file lies, or comes to lie: a repository may have links that lead out of it. Empty for a link to what is not there yet. */
function placeOf(path: string): string {
  if (existsSync(path)) return realpathSync(path);
  // Goes up to the nearest folder that exists and adds the rest: if only "/w" is there,
  // "/w/x/a.ts" is the real place of "/w" with "x/a.ts" behind it. A link without a target fails
  // `existsSync` but is found by `lstatSync`, so it counts as outside.
  return lstatSync(path, { throwIfNoEntry: false }) ? '' : join(placeOf(dirname(path)), basename(path));
}

/** An agent may describe the same command in other words. */
function commandOf({ rawInput, title, content }: ToolCallUpdate): string {
  const { description: _, ...input } = Object(rawInput);
  // Without a recognisable command, title and content become part of the key, so that different
  // calls are not taken for the same.
  return JSON.stringify(input.command || input.cmd ? input : [input, title, content]);
}

function endOf({ stopReason }: PromptResponse): { ok: boolean; interrupted: boolean; error?: string } {
  const isDone = stopReason === 'end_turn';
  // A cancelled turn has no entry here, so it ends as interrupted and without an error.
  const error = reasons[stopReason as keyof typeof reasons];
  return { ok: isDone, interrupted: stopReason === 'cancelled', ...(error && { error }) };
}

const reasons = {
  max_tokens: 'The agent has written as much as its model can in one turn.',
  max_turn_requests: 'The agent has reached its limit of steps for one turn.',
  refusal: 'The agent refuses to go on with this.',
};
