import { QZ_Global } from '#common/QZ_Global.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { avatarURL } from '#common/records/people.ts';
import { QZ_HalvoroChatItem } from '#common/records/QZ_HalvoroChatItem.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { readStored, writeStored } from '#common/utils/storage.ts';
import type { AssistantNews, AssistantReply, AssistantStep } from '#contract/ai/assistant.ts';
import type { WindowCall } from '#contract/ai/hands.ts';

/** The way to the service. It answers why a call was not taken. */
export type HalvoroCall = (data: object, calltype: string) => Promise<string | undefined>;

/** The context of a turn besides the user's words. */
export type Context = Readonly<Record<string, unknown>>;

export interface StepRow extends AssistantStep {
  readonly kind: 'step';
  /** Names the row: turns may have steps of the same id. */
  readonly key: string;
  isRunning: boolean;
}

/** Something to press or to fill in, between the messages. */
export interface Card {
  readonly kind: 'card';
  readonly key: string;
  draw(): unknown;
}

/** An entry of a conversation. They are kept in the order in which they show. */
export type ConversationEntry = QZ_HalvoroChatItem | StepRow | Card;

export const isStep = (entry: ConversationEntry): entry is StepRow => 'kind' in entry && entry.kind === 'step';
export const isCard = (entry: ConversationEntry): entry is Card => 'kind' in entry && entry.kind === 'card';

/** Nothing came of it: what is true `instead` of the answer, and why, to stand beside what else was done. */
interface Undone {
  readonly instead: string;
  readonly why: string;
}

/** Carries out a call of the service in the window, and answers what is to be said of it. */
export type Execute = (
  reply: AssistantReply & { readonly function: WindowCall },
  signal: AbortSignal,
) => Promise<string | undefined | Undone>;

/** What was said, whether the user has said it, and why it breaks off. */
interface Kept {
  readonly sessionid?: string;
  readonly said?: readonly (readonly [message: string, isCreator: boolean, reason?: string])[];
}

/** How many messages are kept. */
const mostKept = 60;

/** A conversation with the assistant: what was said, and the one turn that may be running. `changed` tells its view. */
export class Conversation {
  readonly entries: ConversationEntry[] = [];
  /** A question was sent, and no word of its answer has come. */
  thinking = false;
  /** The answer is arriving. */
  streamingReply = false;
  /** The answer of the running or the last turn; none after a cancel. */
  lastXResponse: QZ_HalvoroChatItem | null = null;
  /** The service remembers the conversation by it. */
  sessionid = guidGenerator();
  /** Why an answer has no end, by its id. */
  readonly broken = new Map<string | null, string>();
  /** What the service does for the running turn, in a word. */
  toolLabel = '';
  /** What the window has said of the last answer, which the service does not know yet. */
  notDone = '';
  /** All that the last turn has said to its end, above its steps and below. One that was stopped has none. */
  answer: string | undefined;
  /** The last turn has ended without an answer, or with half of one. */
  hasFailed = false;
  /** What the user has said in the last turn. */
  asked = '';
  /** Names the running turn. What comes of any other is lost. */
  private turn = '';
  /** All that was said in this turn, and how much of it stands above its last step. */
  private said = '';
  private saidAbove = 0;
  /** Ends with the running turn. */
  private lifetime = new AbortController();
  /** The key under which the conversation is stored, so that it outlasts the window. */
  private key = '';
  /** What stands above was forgotten. */
  private since: QZ_HalvoroChatItem | undefined;

  constructor(
    private readonly call: HalvoroCall,
    readonly changed: (news?: 'first words' | 'words' | 'end') => void,
    private readonly execute?: Execute,
  ) {}

  /** Stores the conversation from now on, so that it is there again when its user comes back. `name` says where it belongs. */
  keepAs(name: string): void {
    if (this.key) return;
    this.key = QZ_UserSession.ownKey('qzTalk', name);
    const { sessionid, said = [] } = readStored<Kept>(this.key) ?? {};
    if (this.entries.length > 0 || !sessionid || !Array.isArray(said)) return;
    this.sessionid = sessionid;
    for (const [message, isCreator, reason] of said) {
      if (isCreator) this.addUser(message);
      else this.updateMessage(newChatItem({ ...byAssistant, message }));
      if (reason) this.broken.set(this.chatCollection.at(-1)?.id ?? '', reason);
    }
  }

  private keep(): void {
    if (!this.key) return;
    const all = this.chatCollection;
    const said = all
      .slice(this.since ? all.indexOf(this.since) : 0)
      .flatMap(({ id, message, isCreator }) => (message ? [[message, isCreator, this.broken.get(id)] as const] : []));
    writeStored(this.key, { sessionid: this.sessionid, said: said.slice(-mostKept) } satisfies Kept);
  }

  get chatCollection(): QZ_HalvoroChatItem[] {
    return this.entries.filter((entry): entry is QZ_HalvoroChatItem => !('kind' in entry));
  }

  /** Ends with the turn that runs now. */
  get signal(): AbortSignal {
    return this.lifetime.signal;
  }

  get isBusy(): boolean {
    return this.turn !== '';
  }

  /**
   * Begins a turn: the question shows at once, and `context` may take its time. When it fails, its reason is the answer; what the user has
   * been told already, it ends with an `AbortError`.
   */
  async ask(words: string, context: () => Context | Promise<Context>): Promise<void> {
    if (this.isBusy) return;
    const turn = guidGenerator();
    this.lifetime = new AbortController();
    this.asked = words;
    this.addUser(words);
    this.lastXResponse = newChatItem(byAssistant);
    this.updateMessage(this.lastXResponse);
    this.turn = turn;
    this.thinking = true;
    this.streamingReply = false;
    this.hasFailed = false;
    this.answer = undefined;
    this.toolLabel = '';
    this.said = '';
    this.saidAbove = 0;
    this.changed();
    try {
      const { notDone } = this;
      const query = { question: words, sessionid: this.sessionid, ...(notDone && { notDone }), ...(await context()), reqid: turn };
      if (this.turn !== turn) return;
      const refusal = await this.call({ query }, 'getresponse');
      if (refusal && this.turn === turn) this.fail(refusal);
    } catch (error) {
      if (this.turn !== turn) return;
      if (Object(error).name === 'AbortError') this.withdraw();
      else this.fail((error as Error).message);
    }
  }

  /** Shows some work of a turn while it goes on, and how long it took. */
  async step<Result>(label: string, detail: string, work: () => Promise<Result>): Promise<Result> {
    const [stepId, start] = [guidGenerator(), performance.now()];
    const end = (ok: boolean) => this.resolveStepRow({ stepId, ok, elapsedMs: performance.now() - start });
    this.appendStepRow({ stepId, label, detail });
    try {
      const result = await work();
      end(true);
      return result;
    } catch (error) {
      end(false);
      throw error;
    }
  }

  /** False for what belongs to another turn than the running one. */
  receive({ reqid, text, step, data, error }: AssistantNews): boolean {
    if (!this.turn || reqid !== this.turn) return false;
    if (text !== undefined) this.appendResponse(text);
    if (step?.phase === 'start') this.appendStepRow(step);
    if (step?.phase === 'end') this.resolveStepRow(step);
    if (error) this.fail(error);
    else if (data) void this.carryOut(data);
    return true;
  }

  /** Has the window do what the answer asks for, in order. One thing that fails does not keep the next from being done, nor the turn open. */
  private async carryOut(reply: AssistantReply): Promise<void> {
    const calls = [...(reply.functions ?? []), ...(reply.function ? [reply.function] : [])].filter(({ name }) => name);
    if (calls.length === 0 || !this.execute) {
      this.completeResponse(reply);
      return;
    }
    const { signal } = this.lifetime;
    const news: Awaited<ReturnType<Execute>>[] = [];
    for (const call of calls) {
      try {
        news.push(await this.execute({ ...reply, function: call }, signal));
      } catch (error) {
        if (signal.aborted) return;
        console.error('Veka: execFunction failed for', call.name, error);
        news.push(Object(error).name === 'AbortError' ? '' : (error as Error).message);
      }
      if (signal.aborted) return;
    }
    const isAllUndone = news.every((each) => typeof each === 'object');
    const told = news.map((each) => {
      if (typeof each !== 'object') return each;
      return isAllUndone ? each.instead : `**Not all of this was done.** ${each.why}`;
    });
    this.notDone = told.filter(Boolean).join('\n');
    const answer = [!isAllUndone && reply.answer, ...told].filter(Boolean).join('\n\n');
    if (answer || this.lastXResponse?.message) this.completeResponse({ ...reply, answer: answer || undefined });
    else this.closeFuncResponse();
  }

  /** `text` is the whole answer so far. What was said before a step stays above it. */
  appendResponse(text: string): void {
    const { lastXResponse: answer, thinking } = this;
    this.said = text;
    const words = text.slice(this.saidAbove);
    if (!answer || !words.trim()) return;
    answer.message = words;
    this.thinking = false;
    this.streamingReply = true;
    this.changed(thinking ? 'first words' : 'words');
  }

  completeResponse(reply: AssistantReply): void {
    const { lastXResponse: answer, said, saidAbove } = this;
    const above = said.slice(0, saidAbove);
    this.answer = reply.answer ?? said;
    const words = reply.answer?.startsWith(above) ? reply.answer.slice(saidAbove) : reply.answer;
    if (answer) answer.message = withArticle(words ?? answer.message ?? '', reply);
    // After its last step nothing more was said.
    if (saidAbove > 0 && !answer?.message?.trim()) this.withdraw();
    else this.end();
  }

  /** Ends a turn that has nothing to say: what it has done shows. */
  closeFuncResponse(): void {
    this.withdraw();
  }

  /** Adds a card at the end, or right below a message. */
  addCard(draw: (card: Card) => unknown, below?: string): Card {
    const card: Card = { kind: 'card', key: guidGenerator(), draw: () => draw(card) };
    const at = this.entries.findIndex((entry) => !('kind' in entry) && entry.id === below);
    this.entries.splice(at < 0 ? this.entries.length : at + 1, 0, card);
    this.changed();
    return card;
  }

  /** A step of the running turn stands between the words before it and those that follow. */
  appendStepRow(step: AssistantStep): void {
    const { lastXResponse: answer, isBusy } = this;
    if (isBusy && answer?.message) this.continueBelow();
    this.putAboveNext({ ...step, kind: 'step', key: guidGenerator(), isRunning: true });
    this.changed();
  }

  /** Asks the user something on which the running turn waits. */
  askInTurn(draw: () => unknown): void {
    this.putAboveNext({ kind: 'card', key: guidGenerator(), draw });
    this.changed();
  }

  /** The words that are still to come stand below it. */
  private putAboveNext(entry: ConversationEntry): void {
    const next = this.lastXResponse && !this.lastXResponse.message ? this.entries.indexOf(this.lastXResponse) : -1;
    this.entries.splice(next < 0 ? this.entries.length : next, 0, entry);
  }

  /** What else the running turn says stands in a bubble of its own. */
  private continueBelow(): void {
    this.saidAbove = this.said.length;
    this.lastXResponse = newChatItem(byAssistant);
    this.updateMessage(this.lastXResponse);
  }

  /** The running turn works, and its last bubble has no words. */
  isWaitingIn(item: QZ_HalvoroChatItem): boolean {
    return this.isBusy && item === this.lastXResponse && !item.message;
  }

  /** Words are still to come, be it the first or those after a step. */
  get isWaiting(): boolean {
    return this.lastXResponse !== null && this.isWaitingIn(this.lastXResponse);
  }

  resolveStepRow(step: AssistantStep): void {
    const row = this.entries.filter(isStep).findLast(({ stepId }) => stepId === step.stepId);
    if (row) Object.assign(row, step, { isRunning: false });
    this.changed();
  }

  finalizeStepRows(): void {
    for (const row of this.entries.filter(isStep)) row.isRunning = false;
  }

  /** Words cannot be cancelled. What was said before a step stays. */
  cancelCurrentRequest(): void {
    this.streamingReply = false;
    if (this.isWaiting) this.stop();
  }

  /** Ends the running turn however far it is. Nothing of its answer is left. */
  stop(): void {
    if (!this.isBusy) return;
    void this.call({}, 'cancelrequest');
    this.withdraw();
  }

  /** Ends the running turn, and keeps the words that have come. */
  halt(): void {
    if (!this.lastXResponse?.message) {
      this.stop();
      return;
    }
    void this.call({}, 'cancelrequest');
    this.end();
  }

  /** The way to the service is lost. Words that have come stay. */
  failActiveTurn(message: string): void {
    if (this.isBusy) this.fail(message);
  }

  resetMemorySession(): void {
    void this.call({ sessionid: this.sessionid }, 'resetmemory');
    this.sessionid = guidGenerator();
    if (this.key) writeStored(this.key, {});
    this.say("Memory has been reset for this chat. I won't remember our previous conversation, but feel free to start fresh!");
    this.since = this.chatCollection.at(-1);
  }

  /** The user looks elsewhere, and may be told in another place too. */
  notify(): void {
    void this.call({}, 'notifycomplete');
  }

  /** A message of the assistant that answers no question. */
  say(message: string): void {
    this.updateMessage(newChatItem({ ...byAssistant, message }));
    this.changed();
  }

  /** A message of the user. */
  addUser(message: string): void {
    const { username, firstName } = QZ_UserSession.getUser();
    const from = { creator: username, creatorFirstName: firstName, isCreator: true, imageUrl: avatarURL(username, 24) };
    this.updateMessage(newChatItem({ message, ...from }));
  }

  /** Lists a message. Of several by the same author in a row, the first has the name. */
  private updateMessage(item: QZ_HalvoroChatItem): void {
    item.showUsername = this.chatCollection.at(-1)?.creator !== item.creator;
    this.entries.push(item);
  }

  /** Takes the answer away that has no words yet. */
  private withdraw(): void {
    const { lastXResponse: answer } = this;
    this.finalizeStepRows();
    if (answer) this.entries.splice(this.entries.indexOf(answer), 1);
    this.lifetime.abort();
    this.turn = '';
    this.thinking = false;
    this.streamingReply = false;
    this.lastXResponse = null;
    this.keep();
    this.changed('end');
  }

  private fail(reason: string): void {
    const { lastXResponse: answer } = this;
    this.hasFailed = true;
    if (answer?.message) this.broken.set(answer.id, reason);
    else if (answer) answer.message = reason;
    this.end();
  }

  private end(): void {
    this.lifetime.abort();
    this.finalizeStepRows();
    this.turn = '';
    this.thinking = false;
    this.streamingReply = false;
    this.keep();
    this.changed('end');
  }
}

/** The best of the articles decides: one that is far from the question means that there is no answer. */
function withArticle(answer: string, { relevantArticles: [first] = [] }: AssistantReply): string {
  if (!first) return answer;
  if (first.score < 0.3) return `Unable to answer your question. For more details visit [our website](${QZ_Global.websiteURL()})`;
  const { url } = first.metadata ?? {};
  const isForReading = first.score >= 0.7 && ['supportarticle', 'update'].includes(first.action_type ?? '') && url;
  return isForReading ? `${answer}\n\n[Read more](<${url}>)` : answer;
}

export const byAssistant = {
  creator: 'halvoro',
  creatorFirstName: 'Veka',
  imageUrl: 'images/general/veka.svg',
  halvoro: true,
};

export const newChatItem = (values: Partial<QZ_HalvoroChatItem>): QZ_HalvoroChatItem =>
  Object.assign(new QZ_HalvoroChatItem(), { id: guidGenerator(), createDate: new Date(), message: '' }, values);
