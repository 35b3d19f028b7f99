import type { AssistantNews, AssistantReply, AssistantStep, Intent } from '../../../../contract/ai/assistant.ts';
import type { WindowCall } from '../../../../contract/ai/hands.ts';
import { QZ_Global } from '../../common/QZ_Global.ts';
import { QZ_UserSession } from '../../common/QZ_UserSession.ts';
import { avatarURL } from '../../common/records/people.ts';
import { QZ_HalvoroChatItem } from '../../common/records/QZ_HalvoroChatItem.ts';
import { guidGenerator } from '../../common/utils/ids.ts';

/** The way to the service. It answers why a call was not taken. */
export type HalvoroCall = (data: object, calltype: string) => Promise<string | undefined>;

/** What a turn carries besides the user's words. */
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

/** In the order in which they show. */
export type Entry = QZ_HalvoroChatItem | StepRow | Card;

export const isStep = (entry: Entry): entry is StepRow => 'kind' in entry && entry.kind === 'step';
export const isCard = (entry: Entry): entry is Card => 'kind' in entry && entry.kind === 'card';

/** Does what the service asks of the window, and answers what it has to say of that. */
export type Execute = (reply: AssistantReply & { readonly function: WindowCall }, signal: AbortSignal) => Promise<string | undefined>;

/** One conversation with the assistant: what was said, and the one turn that may be running. `changed` tells who shows it. */
export class Conversation {
  readonly entries: Entry[] = [];
  /** A question was sent, and no word of its answer has come. */
  thinking = false;
  /** The answer is arriving. */
  streamingReply = false;
  /** Of the running or the last turn; none after a cancel. */
  lastXResponse: QZ_HalvoroChatItem | null = null;
  /** The service remembers the conversation by it. */
  sessionid = guidGenerator();
  /** Why an answer has no end, by its id. */
  readonly broken = new Map<string | null, string>();
  /** What the service does for the running turn, in a word. */
  toolLabel = '';
  /** The last turn has ended without an answer, or with half of one. */
  hasFailed = false;
  /** Names the running turn. What comes of any other is lost. */
  private turn = '';
  private settleIntent: ((intent: Intent) => void) | undefined;
  /** Ends with the running turn. */
  private lifetime = new AbortController();

  constructor(
    private readonly call: HalvoroCall,
    readonly changed: (news?: 'first words' | 'words' | 'end') => void,
    private readonly execute?: Execute,
  ) {}

  get chatCollection(): QZ_HalvoroChatItem[] {
    return this.entries.filter((entry): entry is QZ_HalvoroChatItem => !('kind' in entry));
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
    const { username, firstName } = QZ_UserSession.getUser();
    const question = { message: words, creator: username, creatorFirstName: firstName, isCreator: true, imageUrl: avatarURL(username, 24) };
    this.updateMessage(itemOf(question));
    this.lastXResponse = itemOf(byAssistant);
    this.updateMessage(this.lastXResponse);
    Object.assign(this, { turn, thinking: true, streamingReply: false, hasFailed: false, toolLabel: '' });
    this.changed();
    try {
      const query = { question: words, sessionid: this.sessionid, ...(await context()), reqid: turn };
      if (this.turn !== turn) return;
      const refusal = await this.call({ query }, 'getresponse');
      if (refusal && this.turn === turn) this.fail(refusal);
    } catch (error) {
      if (this.turn !== turn) return;
      if (Object(error).name === 'AbortError') this.withdraw();
      else this.fail((error as Error).message);
    }
  }

  /** Whether the words of the running turn are about what is selected. Nobody waits for that longer than five seconds. */
  classify(words: string): Promise<Intent> {
    const { turn: reqid } = this;
    return new Promise((settle) => {
      const timer = setTimeout(settle, 5000, 'create');
      this.settleIntent = (intent) => {
        clearTimeout(timer);
        settle(intent);
      };
      void this.call({ reqid, text: words }, 'classifyintent').then((refusal) => refusal && this.settleIntent?.('create'));
    });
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
  receive({ reqid, text, step, intent, data, error }: AssistantNews): boolean {
    if (!this.turn || reqid !== this.turn) return false;
    if (intent) this.settleIntent?.(intent);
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
    const said = [reply.answer];
    for (const call of calls) {
      try {
        said.push(await this.execute({ ...reply, function: call }, signal));
      } catch (error) {
        if (signal.aborted) return;
        console.error('Veka: execFunction failed for', call.name, error);
        said.push(Object(error).name === 'AbortError' ? '' : (error as Error).message);
      }
      if (signal.aborted) return;
    }
    const answer = said.filter(Boolean).join('\n\n');
    if (answer || this.lastXResponse?.message) this.completeResponse({ ...reply, answer: answer || undefined });
    else this.closeFuncResponse();
  }

  /** `text` is the whole answer so far. */
  appendResponse(text: string): void {
    const { lastXResponse: answer, thinking } = this;
    if (!answer) return;
    answer.message = text;
    Object.assign(this, { thinking: false, streamingReply: true });
    this.changed(thinking ? 'first words' : 'words');
  }

  completeResponse(reply: AssistantReply): void {
    const { lastXResponse: answer } = this;
    if (answer) answer.message = withArticle(reply.answer ?? answer.message ?? '', reply);
    this.end();
  }

  /** Ends a turn that has nothing to say: what it has done shows. */
  closeFuncResponse(): void {
    this.withdraw();
  }

  addCard(draw: (card: Card) => unknown): Card {
    const card: Card = { kind: 'card', key: guidGenerator(), draw: () => draw(card) };
    this.entries.push(card);
    this.changed();
    return card;
  }

  /** A step stands above the answer for as long as that has no words. */
  appendStepRow(step: AssistantStep): void {
    const answer = this.lastXResponse && !this.lastXResponse.message ? this.entries.indexOf(this.lastXResponse) : -1;
    this.entries.splice(answer < 0 ? this.entries.length : answer, 0, { ...step, kind: 'step', key: guidGenerator(), isRunning: true });
    this.changed();
  }

  resolveStepRow(step: AssistantStep): void {
    const row = this.entries.filter(isStep).findLast(({ stepId }) => stepId === step.stepId);
    if (row) Object.assign(row, step, { isRunning: false });
    this.changed();
  }

  finalizeStepRows(): void {
    for (const row of this.entries.filter(isStep)) row.isRunning = false;
  }

  /** Only a turn without words is cancelled: nothing of it is left but the question. */
  cancelCurrentRequest(): void {
    this.streamingReply = false;
    if (!this.thinking) return;
    void this.call({}, 'cancelrequest');
    this.withdraw();
  }

  /** The way to the service is lost. Words that have come stay. */
  failActiveTurn(message: string): void {
    if (this.isBusy) this.fail(message);
  }

  resetMemorySession(): void {
    void this.call({ sessionid: this.sessionid }, 'resetmemory');
    this.sessionid = guidGenerator();
    this.say("Memory has been reset for this chat. I won't remember our previous conversation, but feel free to start fresh!");
  }

  /** The user looks elsewhere, and may be told in another place too. */
  notify(): void {
    void this.call({}, 'notifycomplete');
  }

  /** A message of the assistant that answers no question. */
  say(message: string): void {
    this.updateMessage(itemOf({ ...byAssistant, message }));
    this.changed();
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
    Object.assign(this, { turn: '', thinking: false, streamingReply: false, lastXResponse: null });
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
    Object.assign(this, { turn: '', thinking: false, streamingReply: false });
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

const byAssistant = {
  creator: 'halvoro',
  creatorFirstName: 'Veka',
  imageUrl: 'images/general/veka.svg',
  halvoro: true,
};

const itemOf = (values: Partial<QZ_HalvoroChatItem>): QZ_HalvoroChatItem =>
  Object.assign(new QZ_HalvoroChatItem(), { id: guidGenerator(), createDate: new Date(), message: '' }, values);
