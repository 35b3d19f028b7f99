import { inNextFrame, notInNextFrame } from '#common/utils/next-frame.ts';
import './assistant.css';
import { html, nothing, render } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import { icon } from '#common/icons.ts';
import type { QZ_HalvoroChatItem } from '#common/records/QZ_HalvoroChatItem.ts';
import { toolButton } from '#common/widgets/controls.ts';
import { MessageField } from '../mentions/MessageField.ts';
import { AnswerText } from './AnswerText.ts';
import { type Conversation, type ConversationEntry, isCard, isStep } from './Conversation.ts';
import { Following } from './Following.ts';
import { stepRow } from './step-row.ts';

export const composerHint = 'Enter to send, Shift+Enter for new line';

export interface ViewOptions {
  /** Tells the elements of this view from those of Veka's. */
  readonly mark?: string;
  readonly send: (words: string) => unknown;
  readonly escape: () => unknown;
  /** Takes a key before the field does, and then answers true. */
  readonly press?: (event: KeyboardEvent) => boolean;
  /** What is written goes elsewhere, also while an answer is on its way. */
  readonly isRedirected?: () => boolean;
  /** Stands in the place of messages while there are none. */
  readonly greeting?: () => unknown;
  /** Lies between the messages and the field. */
  readonly above?: () => unknown;
  /** What goes with the next message, over the field. */
  readonly attached?: () => unknown;
  /** Says who speaks, where somebody else did before. */
  readonly showsNames?: boolean;
  /** The buttons left of the send button. */
  readonly tools?: () => unknown;
  /** Ends the running turn: while there is one, that takes the place of sending. */
  readonly stop?: (() => unknown) | undefined;
  /** Something else than words is ready to be sent. */
  readonly hasMore?: () => boolean;
  /** Whether the user may ask; otherwise there is no composer. */
  readonly canAsk?: () => boolean;
  /** The author of a question, where that may be somebody else. */
  readonly author?: (question: QZ_HalvoroChatItem) => unknown;
  /** What stands beneath an answer. */
  readonly beneath?: (answer: QZ_HalvoroChatItem) => unknown;
}

/** A conversation with its composer, in an element that keeps itself up to date. */
export class ConversationView {
  readonly element = Object.assign(document.createElement('div'), { className: 'assistant' });
  readonly list = Object.assign(document.createElement('div'), { className: 'qz-scroll qz-chat' });
  readonly following = new Following(this.list);
  readonly box: MessageField;
  private readonly answers = new Map<string | null, AnswerText>();
  private updateCount = 0;
  private goesToEnd = false;
  private readonly drawDue = () => this.renderNow();
  private readonly wordsDue = () => this.renderWords();

  constructor(
    private readonly conversation: Conversation,
    private readonly options: ViewOptions,
  ) {
    const { mark = '' } = options;
    Object.assign(this.list, { id: `qzHalvoroChatPanel${mark}`, role: 'log', ariaLabel: 'Conversation with Veka', tabIndex: 0 });
    this.box = new MessageField({
      id: `qzHalvoroInput${mark}`,
      candidates: () => [],
      send: () => this.send(),
      escape: options.escape,
      ...(options.press && { press: options.press }),
      changed: () => this.redraw(),
    });
    this.box.hint = composerHint;
    // Whole documents are pasted too.
    this.box.field.maxLength = 100_000;
  }

  /** Words of an answer come often: each frame shows them once, and every twentieth time the list goes to its end. */
  showWords(): void {
    this.updateCount++;
    this.goesToEnd ||= this.updateCount % 20 === 0;
    inNextFrame(this.wordsDue);
  }

  /** Something has come: the list goes along, unless the user reads further up. */
  showNews(): void {
    this.goesToEnd = true;
    this.redraw();
  }

  redraw(): void {
    notInNextFrame(this.wordsDue);
    inNextFrame(this.drawDue);
  }

  /** Nothing but the answer has changed. */
  private renderWords(): void {
    const { lastXResponse } = this.conversation;
    if (lastXResponse) this.answer(lastXResponse);
    if (this.goesToEnd) this.following.toEnd();
    this.goesToEnd = false;
  }

  renderNow(then?: () => void): void {
    for (const due of [this.wordsDue, this.drawDue]) notInNextFrame(due);
    const { entries } = this.conversation;
    render(entries.length > 0 ? repeat(entries, keyOf, this.row) : (this.options.greeting?.() ?? nothing), this.list);
    render(this.card(), this.element);
    if (this.goesToEnd) this.following.toEnd();
    this.goesToEnd = false;
    then?.();
  }

  /** The place of an answer in the list. */
  elementOf({ id }: QZ_HalvoroChatItem): Element | null {
    return this.list.querySelector(`#qzHalvoroChatItem${id}`);
  }

  /** The field with the caret at the end of its text. */
  endOfLineFocus(): void {
    const { field } = this.box;
    field.setSelectionRange(field.value.length, field.value.length);
    this.box.focus();
  }

  /** Adds words to those in the composer, once. */
  append(words: string): void {
    const { text } = this.box;
    if (!text.includes(words)) this.box.text = text + (text.trim() && !text.endsWith(' ') ? ' ' : '') + words;
    this.redraw();
    this.endOfLineFocus();
  }

  private send(): void {
    const words = this.box.text.trim();
    if ((words || this.options.hasMore?.()) && this.isFree) this.options.send(words);
  }

  private get isFree(): boolean {
    return !this.conversation.isBusy || this.options.isRedirected?.() === true;
  }

  private card(): unknown {
    const { box, options } = this;
    if (options.canAsk?.() === false) return this.list;
    const canSend = (box.text.trim() !== '' || options.hasMore?.()) && this.isFree;
    const send = () => {
      box.focus();
      this.send();
    };
    return html`${this.list}${options.above?.() ?? nothing}
      <div class="qz-composer">
        ${options.attached?.() ?? nothing}${box.element}
        <div class="qz-line">
          ${options.tools?.() ?? nothing}<span class="qz-grow"></span>
          ${
            options.stop && this.conversation.isBusy
              ? html`<button class="qz-btn is-main is-square" aria-label="Stop" @click=${options.stop}>${icon('player-stop')}</button>`
              : html`<button class="qz-btn is-main is-square" aria-label="Send" ?disabled=${!canSend} @click=${send}>${icon('arrow-up')}</button>`
          }
        </div>
      </div>`;
  }

  private readonly row = (entry: ConversationEntry): unknown => {
    if (isStep(entry)) return stepRow(entry);
    if (isCard(entry)) return entry.draw();
    const { id, isCreator, messageStr } = entry;
    if (isCreator) {
      const said = html`<p id="qzHalvoroChatItem${id}" class="qz-said" dir="auto">${messageStr}</p>`;
      return [this.options.author?.(entry) ?? nothing, said];
    }
    const { lastXResponse, broken } = this.conversation;
    const reason = broken.get(id);
    return html`<article id="qzHalvoroChatItem${id}" class="assistant-answer" aria-busy=${entry === lastXResponse && this.conversation.isBusy}>
      ${this.options.showsNames && entry.showUsername ? html`<small class="assistant-name">${entry.creatorFirstName}</small>` : nothing}
      ${this.conversation.isWaitingIn(entry) ? this.waiting() : this.answer(entry)}
      ${reason ? html`<p class="assistant-broken" role="alert">The answer breaks off here. ${reason}</p>` : nothing}
      ${this.options.beneath?.(entry) ?? nothing}
    </article>`;
  };

  private waiting(): unknown {
    return html`<div class="qz-step is-busy qzHVOAnsweringWrapper" role="status">
      <i class="qz-spinner"></i><span class="qz-grow">${this.conversation.toolLabel || 'Thinking'}</span>
      ${toolButton(this.options.stop ? 'Stop generating' : 'Cancel', 'x', this.options.stop ?? (() => this.conversation.cancelCurrentRequest()))}
    </div>`;
  }

  private answer(item: QZ_HalvoroChatItem): Element {
    let answer = this.answers.get(item.id);
    if (!answer) {
      answer = new AnswerText(Object.assign(document.createElement('div'), { className: 'qz-reply qzHalvoroRepsonseCls' }));
      answer.element.dataset.id = item.id ?? '';
      this.answers.set(item.id, answer);
    }
    const { childElementCount: before } = answer.element;
    answer.write(item.messageStr);
    if (answer.element.childElementCount - before > shownBlocks) this.following.measureLater();
    return answer.element;
  }
}

/** How many parts at the end of an answer are always laid out. */
const shownBlocks = 16;

const keyOf = (entry: ConversationEntry) => ('kind' in entry ? entry.key : entry.id);
