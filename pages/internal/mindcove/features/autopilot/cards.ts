import { html, nothing, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';

/** A question of a run that waits for the user. It can be answered from several places, once. */
export class WaitingQuestion<Answer> {
  isAnswered = false;
  readonly answer: Promise<Answer | undefined>;
  private settle: (answer: Answer | undefined) => void = () => {};

  constructor(private readonly answered: () => void) {
    this.answer = new Promise((resolve) => {
      this.settle = resolve;
    });
  }

  give(answer: Answer | undefined): void {
    if (this.isAnswered) return;
    this.isAnswered = true;
    this.settle(answer);
    this.answered();
  }
}

const lookOf = ({ isAnswered }: { readonly isAnswered: boolean }) =>
  `autopilot-card ${isAnswered ? 'qzAutopilotAnswered' : 'qzAutopilotWaiting'}`;

export function askCard(waiting: WaitingQuestion<string>, question: string, options: readonly string[]): TemplateResult {
  const press = (event: KeyboardEvent) => {
    const { value } = event.currentTarget as HTMLInputElement;
    if (event.key !== 'Enter' || !value.trim()) return;
    event.preventDefault();
    event.stopPropagation();
    waiting.give(value.trim());
  };
  const { isAnswered } = waiting;
  return html`<section class=${lookOf(waiting)}>
    <p>${question}</p>
    ${
      options.length > 0
        ? html`<div class="autopilot-options">
          ${options.map((option) => html`<button class="qz-btn qzAutopilotAskOption" ?disabled=${isAnswered} @click=${() => waiting.give(option)}>${option}</button>`)}
        </div>`
        : nothing
    }
    <input class="qz-input qzAutopilotAskInput" aria-label="Your answer" placeholder="Your answer" ?disabled=${isAnswered} @keydown=${press} />
  </section>`;
}

/** "run" allows a step for the rest of the run. */
export type StepConsent = 'once' | 'run' | 'no';

export interface Confirmation {
  readonly question: string;
  /** What is about to happen. */
  readonly action: string;
  readonly yes: string;
  readonly no: string;
  /** The label of the button that allows such steps for the whole run; without it each is asked anew. */
  readonly forRun?: string | undefined;
}

/** The card that asks the user to confirm a step, in the chat and as a chip beside the cursor. */
export function confirmCard(waiting: WaitingQuestion<StepConsent>, { question, action, yes, no, forRun }: Confirmation): TemplateResult {
  const button = (name: string, look: string, label: string, answer: StepConsent) =>
    html`<button class="qz-btn ${look} ${name}" ?disabled=${waiting.isAnswered} @click=${() => waiting.give(answer)}>${label}</button>`;
  return html`<section class=${lookOf(waiting)}>
    <p><b>${question}</b><br />${action}</p>
    <div class="autopilot-options">
      ${button('qzAutopilotAllow', 'is-main', yes, 'once')}${forRun ? button('qzAutopilotAllowRun', '', forRun, 'run') : nothing}
      ${button('qzAutopilotSkip', '', no, 'no')}
    </div>
  </section>`;
}

export interface Summary {
  readonly ok: boolean;
  readonly summary: string;
  readonly secs: number;
  readonly steps: number;
  /** How many entries of undo the run has left. */
  readonly undoCount: number;
  undone: boolean;
}

export function summaryCard({ ok, summary, secs, steps, undoCount, undone }: Summary, undo: () => void): TemplateResult {
  const foot = html`<div class="qz-line">
    <small class="qz-quiet qz-grow">${steps === 1 ? '1 step' : `${steps} steps`}, ${secs} s</small>
    ${undoCount > 0 ? html`<button class="qz-btn qzAutopilotUndoAll" ?disabled=${undone} @click=${undo}>${undone ? 'Undone' : 'Undo all'}</button>` : nothing}
  </div>`;
  return html`<section class="autopilot-card autopilot-summary ${ok ? 'is-ok' : ''}">
    <p>${icon(ok ? 'check' : 'alert-circle')}<span>${summary}</span></p>
    ${steps > 0 || undoCount > 0 ? foot : nothing}
  </section>`;
}
