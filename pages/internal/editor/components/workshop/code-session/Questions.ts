/*
 * Draws the questions of the agent as a card with options, and gathers one answer for all of them.
 * A click keeps the picked labels here, by request and place of the question, and asks for a
 * redraw, in which the card reads them back. Answer and Enter both lead to `answerQuestion`, which
 * joins picks and free text and hands a single action to `act`. Nothing picked reaches the session
 * before that, so a card must be drawn again on `redraw` even where its item is unchanged.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { keepKeysFromCanvas } from '#common/widgets/canvas-focus.ts';
import type { AskItem } from '#contract/powerups/code-session/record.ts';
import type { SessionContext } from './items.ts';
import type { SessionAction } from './SharedSession.ts';

interface Option {
  /**
   * Also serves as the identity of the option: picks are kept, compared and sent by this text.
   */
  readonly label: string;
  readonly description?: string;
}
interface Question {
  readonly header: string;
  readonly question: string;
  readonly multiSelect: boolean;
  readonly options: readonly Option[];
}

interface Showing {
  /**
   * A function, so that each drawing sees the present rights and not those from when this was
   * made.
   */
  readonly context: () => SessionContext;
  readonly act: (action: SessionAction) => void;
  readonly redraw: () => void;
}

/** What the agent asks the people on the board. */
export class Questions {
  /** The labels that the user has picked, by request and by the place of the question. */
  private readonly picks = new Map<string, Map<number, readonly string[]>>();

  constructor(private readonly showing: Showing) {}

  questionView(item: AskItem): TemplateResult {
    const { reqId, state } = item;
    // A reader without rights still sees an open question, but with its options disabled and
    // without field or buttons.
    const isOpen = state === 'open' && !this.showing.context().readonly;
    const questions = questionsOf(item);
    const send = ({ currentTarget }: Event) => this.answerQuestion(item, freeTextOf(currentTarget));
    const skip = () => this.showing.act({ a: 'answer', reqId, behavior: 'deny' });
    const buttons = html`<div class="code-buttons">
      <button class="qz-btn is-main" @click=${send}>Answer</button><button class="qz-btn" @click=${skip}>Skip</button>
    </div>`;
    const isSingle = questions.length === 1;
    return html`<section class="code-ask ${state === 'open' ? 'is-open' : ''}" aria-label="Question">
      ${questions.map((question, index) => this.drawQuestion(item, question, index, isOpen, isSingle))}
      ${isOpen ? buttons : nothing}${state === 'open' ? nothing : html`<p class="code-line">${answerLine(item, this.showing.context().public)}</p>`}
    </section>`;
  }

  /** A free text counts where there is one question. */
  answerQuestion(item: AskItem, otherText = ''): void {
    const { reqId, state } = item;
    if (state !== 'open') return;
    const questions = questionsOf(item);
    const answers = questions.map(({ question }, index) => {
      const picked = this.picksOf(reqId).get(index) ?? [];
      // Written text wins over picks, but only for a single question. Picks "Red" and "Blue" give
      // "Red, Blue"; with " Green " in the field the answer is "Green". With several questions the
      // text passed in is ignored, as `write` has stored it among the picks.
      return [question, (questions.length === 1 && otherText.trim()) || picked.join(', ')] as const;
    });
    // One empty answer holds back all of them, and the picks stay for another try.
    if (answers.some(([, answer]) => answer === '')) {
      display_ActionIndicator('Answer every question first.');
      return;
    }
    this.picks.delete(reqId);
    this.showing.act({ a: 'answer', reqId, behavior: 'allow', answers: Object.fromEntries(answers) });
  }

  private drawQuestion(
    item: AskItem,
    { header, question, options, multiSelect }: Question,
    index: number,
    isOpen: boolean,
    isSingle: boolean,
  ) {
    const { reqId } = item;
    const picked = this.picksOf(reqId).get(index) ?? [];
    const pick = (label: string) => () => {
      // With several choices, "A" and "B" picked and "A" clicked leaves "B", while a click on "C"
      // gives "A", "B", "C". With a single choice the others are dropped, so a click replaces the
      // pick, and a second click on the same label clears it.
      const others = multiSelect ? picked.filter((each) => each !== label) : [];
      this.set(reqId, index, picked.includes(label) ? others : [...others, label]);
    };
    const option = ({ label, description }: Option) => html`<button
      class="code-option"
      role=${multiSelect ? 'checkbox' : 'radio'}
      aria-checked=${picked.includes(label)}
      ?disabled=${!isOpen}
      @click=${pick(label)}
      ><b>${label}</b>${description ? html`<span class="code-about">${description}</span>` : nothing}</button
    >`;
    const press = (event: KeyboardEvent) => {
      keepKeysFromCanvas(event);
      if (event.key !== 'Enter') return;
      event.preventDefault();
      this.answerQuestion(item, freeTextOf(event.currentTarget));
    };
    // With several questions there is one button for all, so a written answer is kept like a pick.
    const write = ({ currentTarget }: Event) => {
      const text = (currentTarget as HTMLInputElement).value.trim();
      // The text of a single question stays in the field until it is sent. Emptying a field among
      // several stores an empty list, which makes that question unanswered again.
      if (!isSingle) this.set(reqId, index, text ? [text] : []);
    };
    const hint = options.length > 0 ? 'Or say it in your words' : 'Your answer';
    const field = html`<input class="qz-field code-other" placeholder=${hint} aria-label=${hint} @keydown=${press} @input=${write} />`;
    // Among several questions, only those without options get a field. The header is left out
    // where it would repeat the question.
    return html`${header && header !== question ? html`<small>${header}</small>` : nothing}
      <h4>${question}</h4>
      <div class="code-options" role=${multiSelect ? 'group' : 'radiogroup'} aria-label=${question}>${options.map(option)}</div>
      ${isOpen && (isSingle || options.length === 0) ? field : nothing}`;
  }

  /**
   * Stores the new map even when only reading, so that what `set` writes into it is found by the
   * next drawing.
   */
  private picksOf(reqId: string): Map<number, readonly string[]> {
    const picks = this.picks.get(reqId) ?? new Map<number, readonly string[]>();
    this.picks.set(reqId, picks);
    return picks;
  }

  /**
   * Replaces the whole list for the question. The map is a plain one that lit does not watch,
   * hence the explicit redraw.
   */
  private set(reqId: string, index: number, labels: readonly string[]): void {
    this.picksOf(reqId).set(index, labels);
    this.showing.redraw();
  }
}

/**
 * Finds the field through the class names in the templates above, from any control within the same
 * card. Without a field the text is empty, and the picks decide.
 */
const freeTextOf = (control: EventTarget | null): string =>
  (control as Element).closest('.code-ask')?.querySelector<HTMLInputElement>('.code-other')?.value ?? '';

/** Reads the questions, which another window may have sent. */
function questionsOf({ input }: AskItem): Question[] {
  const text = (value: unknown) => (typeof value === 'string' ? value : '');
  // Wrapping and flattening accepts a list, a lone value or nothing alike. `Object` turns null
  // into an empty object, so a null entry becomes a question with empty texts and no options
  // instead of an exception.
  return [input?.questions ?? []].flat().map((given) => {
    const { header, question, multiSelect, options } = Object(given);
    const shown = [options ?? []]
      .flat()
      .map((option) => ({ label: text(Object(option).label), description: text(Object(option).description) }));
    return { header: text(header), question: text(question), multiSelect: multiSelect === true, options: shown };
  });
}

/**
 * Any state other than the two named counts as answered, also "open", so callers check that first.
 * Answers "Red" and "L" without a name give "Someone answered: Red; L"; a public board shows no
 * name at all.
 */
export function answerLine({ state, by, answers = {} }: AskItem, isPublic: boolean): string {
  if (state === 'denied') return 'Skipped';
  if (state === 'stale') return 'No longer needed';
  return `${isPublic ? 'Answered' : `${by || 'Someone'} answered`}: ${Object.values(answers).join('; ')}`;
}
