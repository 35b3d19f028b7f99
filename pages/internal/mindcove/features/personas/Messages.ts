import { html, nothing } from 'lit';
import type { QZ_HalvoroChatItem } from '#common/records/QZ_HalvoroChatItem.ts';
import { avatar } from '#common/widgets/avatar.ts';
import type { ChosenThing } from '#contract/ai/persona.ts';
import type { PersonaMessage, PlacedComponent } from '#contract/rooms/personas.ts';
import { ComponentCards } from '#editor/features/assistant/component-cards.ts';
import { AnswersToClick, interactionOf } from '#subjects/assistant/AnswersToClick.ts';
import { byAssistant, type Card, type ConversationEntry, isCard, isStep, newChatItem } from '#subjects/assistant/Conversation.ts';
import { BoardPlan } from '../assistant/BoardPlan.ts';
import { resolveAuthor } from './authors.ts';
import type { PersonaChat } from './PersonaChat.ts';
import { relatedTo } from './related-to.ts';

/** The messages of a conversation, as the service has told them: it decides which there are, and in which order. */
export class Messages {
  private readonly told = new Map<string | null, PersonaMessage>();
  private readonly plans = new Map<string, BoardPlan>();
  private readonly answers = new Map<string, AnswersToClick>();
  private readonly cards: ComponentCards;
  private loading: Card | undefined;

  constructor(private readonly chat: PersonaChat) {
    this.cards = new ComponentCards(chat, 'conceptbuilder', true);
  }

  /** The first turn that shows; a reader can ask for those before. */
  get firstTurn(): number | undefined {
    return this.told.size > 0 ? Math.min(...Array.from(this.told.values(), ({ turn }) => turn)) : undefined;
  }

  /** All that was made, the oldest first. */
  get placed(): readonly PlacedComponent[] {
    return [...this.told.values()].toSorted((one, other) => one.turn - other.turn).flatMap(({ placed = [] }) => placed);
  }

  /** What the user has left of the proposal that is still open. */
  get chosen(): readonly ChosenThing[] | undefined {
    const { proposing } = this;
    const plan = proposing && this.planOf(proposing);
    return plan && !plan.isDone ? plan.chosen.map(chosenOf) : undefined;
  }

  /** Says that older messages are on their way, until that ends. */
  showLoading(isLoading: boolean): void {
    const { conversation } = this.chat;
    if (this.loading) conversation.entries.splice(conversation.entries.indexOf(this.loading), 1);
    this.loading = isLoading
      ? { kind: 'card', key: 'loading', draw: () => html`<p class="qz-quiet persona-loading" role="status">Loading older messages…</p>` }
      : undefined;
    if (this.loading) conversation.entries.unshift(this.loading);
    conversation.changed();
  }

  /** Only what runs in this window is left. */
  clear(): void {
    const { conversation } = this.chat;
    const running = conversation.isBusy ? conversation.entries.slice(this.placeOfQuestion) : [];
    conversation.entries.splice(0, conversation.entries.length, ...running);
    this.loading = undefined;
    this.told.clear();
  }

  /** Brings messages into the conversation, each in its place. */
  bring(messages: readonly PersonaMessage[]): void {
    const { conversation } = this.chat;
    const items = new Map(conversation.chatCollection.map((item) => [item.id, item]));
    for (const message of messages) {
      const { id, content } = message;
      const known = items.get(id);
      this.told.set(id, message);
      if (!known) conversation.entries.push(itemFor(message));
      // The words of a running turn are newer here.
      if (conversation.isBusy && known === conversation.lastXResponse) continue;
      if (known) known.message = content;
      conversation.broken.delete(id);
    }
    this.sort();
    this.settle();
    conversation.changed();
  }

  /** What stands beneath an answer. */
  beneath({ id }: QZ_HalvoroChatItem): unknown {
    const message = this.told.get(id);
    if (!message) return nothing;
    const { canAsk, conversation } = this.chat;
    const isLast = message === this.last;
    const [first] = message.placed ?? [];
    const parts = [
      this.planOf(message)?.draw(),
      this.answersOf(message)?.draw(isLast && canAsk && !conversation.isBusy),
      first && html`<div class="hands-cards">${this.cards.linkCard(first, isLast && canAsk)}</div>`,
    ].filter(Boolean);
    return parts.length > 0 ? html`<div class="persona-beneath">${parts}</div>` : nothing;
  }

  /** The author of a question, which shows where all share a memory. */
  author({ id, creator }: QZ_HalvoroChatItem): unknown {
    if (!this.chat.persona?.sharedMemory) return nothing;
    const { userid = creator ?? '', user_name } = this.told.get(id) ?? ({} as Partial<PersonaMessage>);
    const { name, avatarUrl } = resolveAuthor(userid, user_name);
    return html`<span class="persona-author">${avatar({ id: userid, name, picture: avatarUrl })}${name}</span>`;
  }

  /** Places that an answer has found. */
  showFound(components: Parameters<ComponentCards['appendCompLocateChips']>[0]): void {
    this.cards.appendCompLocateChips(components, 'Found on board');
  }

  private get last(): PersonaMessage | undefined {
    const answer = this.chat.conversation.chatCollection.findLast(({ isCreator }) => !isCreator);
    return answer && this.told.get(answer.id);
  }

  private get placeOfQuestion(): number {
    return this.chat.conversation.entries.findLastIndex((entry) => !isStep(entry) && !isCard(entry) && entry.isCreator);
  }

  /**
   * Sorts the messages as the questions were asked, each with its steps and its answer. What runs here, and the service has not told of
   * yet, comes last.
   */
  private sort(): void {
    const { entries } = this.chat.conversation;
    let turn = Number.NEGATIVE_INFINITY;
    const placed = entries.map((entry) => {
      if (!isStep(entry) && !isCard(entry)) turn = this.told.get(entry.id)?.turn ?? Number.POSITIVE_INFINITY;
      return { entry, turn };
    });
    placed.sort((one, other) => (one.turn === other.turn ? 0 : one.turn - other.turn));
    entries.splice(0, entries.length, ...placed.map(({ entry }) => entry));
  }

  /** The last answer that still offers something to make, whatever was said since. */
  private get proposing(): PersonaMessage | undefined {
    const open = [...this.told.values()].filter(({ proposal }) => proposal && !proposal.taken);
    return open.toSorted((one, other) => other.turn - one.turn)[0];
  }

  /** A proposal is open until it is taken, or there is another one. */
  private settle(): void {
    const { proposing } = this;
    for (const message of this.told.values()) {
      const taken = message.proposal?.taken;
      if (taken) this.planOf(message)?.close(`Taken: ${taken.join(', ')}`);
      else if (message !== proposing) this.planOf(message)?.close();
    }
  }

  private planOf({ id, proposal }: PersonaMessage): BoardPlan | undefined {
    if (!proposal) return undefined;
    const { chat, plans } = this;
    const plan =
      plans.get(id) ??
      new BoardPlan(
        { ...proposal, canDraw: proposal.canDraw && chat.mayDraw },
        {
          create: (items) => chat.confirm(items.map(chosenOf)),
          changed: () => chat.redraw(),
          isBusy: () => chat.conversation.isBusy || !chat.canAsk,
          related: relatedTo,
          startsWithPictures: undefined,
        },
      );
    plans.set(id, plan);
    return plan;
  }

  private answersOf(message: PersonaMessage): AnswersToClick | undefined {
    const interaction = interactionOf(message);
    if (!interaction) return undefined;
    const { chat, answers } = this;
    const known =
      answers.get(message.id) ?? new AnswersToClick(interaction, { send: (words) => chat.say(words), changed: () => chat.redraw() });
    answers.set(message.id, known);
    return known;
  }
}

const chosenOf = ({ title, kind, withPictures }: ChosenThing): ChosenThing => ({ title, kind, withPictures });

const itemFor = ({ id, role, content, userid = '', user_name = '' }: PersonaMessage): ConversationEntry =>
  role === 'user'
    ? newChatItem({ id, message: content, creator: userid, creatorFirstName: user_name, isCreator: true })
    : newChatItem({ ...byAssistant, id, message: content });
