/*
 * Draws the answers that a question offers as buttons or as a number field, and hands the chosen
 * one on as plain words through `send`. `interactionOf` settles what is offered, and `draw` picks
 * the form by its type. Only a question with several choices keeps state between drawings: a click
 * changes the picked labels, and `changed` tells the owner, who has to call `draw` again for it to
 * show.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { choosesWhole } from '#common/widgets/fields/choose-whole.ts';
import { insertAsTyped } from '#common/widgets/fields/edit.ts';
import { numberWithUnit } from '#common/widgets/fields/number-box.ts';
import { userLocale } from '#contract/locale.ts';
import type { Interaction, PersonaAnswer } from '#contract/rooms/personas.ts';

/** The choices that an answer offers in return. An older service only lists suggestions. */
export function interactionOf({
  interaction,
  suggestions = [],
}: Pick<PersonaAnswer, 'interaction' | 'suggestions'>): Interaction | undefined {
  // An interaction wins over suggestions; with neither, the result is undefined and not an empty
  // row.
  return interaction ?? (suggestions.length > 0 ? { type: 'single', options: suggestions } : undefined);
}

/** A question back to the user with the answers that a click gives. Only the last one of a conversation is open. */
export class AnswersToClick {
  /**
   * Holds the trimmed labels themselves, so two options with the same label are picked and dropped
   * together.
   */
  private readonly picked = new Set<string>();

  constructor(
    private readonly interaction: Interaction,
    private readonly options: { readonly send: (words: string) => unknown; readonly changed: () => unknown },
  ) {}

  draw(isOpen: boolean): TemplateResult | typeof nothing {
    const { interaction } = this;
    const { send } = this.options;
    // Without `isOn` the `aria-pressed` attribute is left out, so plain answers are not announced
    // as toggles.
    const button = (label: string, press: () => unknown, isOn?: boolean) =>
      html`<button class="qz-btn" ?disabled=${!isOpen} aria-pressed=${isOn ?? nothing} @click=${press}>${label}</button>`;
    const row = (content: unknown) => html`<div class="hands-choices" role="group" aria-label="Answers">${content}</div>`;
    switch (interaction.type) {
      case 'confirm': {
        // A label of blanks trims to an empty text and falls back too, hence `||` and not `??`.
        const labels = [interaction.yesLabel?.trim() || 'Yes', interaction.noLabel?.trim() || 'No'];
        return row(labels.map((label) => button(label, () => send(label))));
      }
      case 'single':
        return this.labels.length > 0 ? row(this.labels.map((label) => button(label, () => send(label)))) : nothing;
      case 'multi': {
        // In the order in which they stand there.
        const chosen = this.labels.filter((label) => this.picked.has(label));
        // Picking the third and then the first of A, B and C sends "A, C".
        const submit = () => chosen.length > 0 && send(chosen.join(', '));
        const options = this.labels.map((label) => button(label, () => this.toggle(label), this.picked.has(label)));
        const end = html`<button class="qz-btn is-main" ?disabled=${!isOpen || chosen.length === 0} @click=${submit}>Submit</button>`;
        return this.labels.length > 0 ? row([options, end]) : nothing;
      }
      case 'number':
        return row(this.number(interaction, isOpen));
      default:
        return nothing;
    }
  }

  private get labels(): string[] {
    const { interaction } = this;
    return 'options' in interaction ? interaction.options.map((label) => label.trim()).filter(Boolean) : [];
  }

  private toggle(label: string): void {
    // `delete` tells whether the label was there, so one call both drops a picked label and
    // detects one that has to be added.
    if (!this.picked.delete(label)) this.picked.add(label);
    this.options.changed();
  }

  private number({ min, max, step, unit = '' }: Extract<Interaction, { type: 'number' }>, isOpen: boolean): TemplateResult {
    // Leaves out the attribute for a limit that is missing or not a finite number, but keeps 0,
    // which a test for truth would lose.
    const limit = (value: unknown) => (Number.isFinite(value) ? (value as number) : nothing);
    const amountIn = (text: string) => numberWithUnit(text, unit.trim());
    // The browser sends no form with a wrong number, but takes any text.
    const check = ({ currentTarget }: Event) => {
      const field = currentTarget as HTMLInputElement;
      if (field.type === 'number') return;
      const value = amountIn(field.value);
      // A copy of type number carries the same min, max and step, so the browser judges the value
      // and words the complaint: with a max of 10, a 12 yields its message for too large a number.
      // The type is set before the value, and the user's own field stays untouched.
      const { validationMessage } = Object.assign(field.cloneNode() as HTMLInputElement, { type: 'number', value });
      // An empty message clears an earlier complaint, without which the form would stay blocked
      // after the number was corrected.
      field.setCustomValidity(value === undefined ? 'Please enter a number.' : validationMessage);
    };
    const send = (event: Event) => {
      // Keeps the browser from submitting the form itself, which would load the page anew.
      event.preventDefault();
      const amount = amountIn(String(new FormData(event.currentTarget as HTMLFormElement).get('amount')));
      // An amount of 3 with the unit "kg" goes out as "3 kg", and without a unit the outer trim
      // leaves "3". An amount that cannot be read sends nothing.
      if (amount !== undefined) this.options.send(`${amount} ${unit.trim()}`.trim());
    };
    return html`<form class="qz-line" @submit=${send}>
      <input class="qz-field answers-number" type="number" lang=${userLocale()} name="amount" aria-label=${unit.trim() || 'Amount'} min=${limit(min)} max=${limit(max)}
        step=${limit(step)} value=${limit(min)} ?disabled=${!isOpen} @focus=${choosesWhole} @beforeinput=${insertAsTyped} @input=${check} />
      ${unit.trim()}<button class="qz-btn is-main" ?disabled=${!isOpen}>Send</button>
    </form>`;
  }
}
