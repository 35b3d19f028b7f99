import { html, nothing } from 'lit';
import { guidGenerator } from '#common/utils/ids.ts';
import type { Card, Conversation, StepRow } from '#subjects/assistant/Conversation.ts';
import { stepRow } from '#subjects/assistant/step-row.ts';

/** A place among the messages that the run writes into. */
interface Body {
  readonly card: Card;
  readonly rows: (() => unknown)[];
}

/** The messages of a run in the conversation: always below what was said last. */
export class RunChat {
  private last: Body | undefined;
  private readonly steps: StepRow[] = [];
  private status = '';
  private isBusy = true;

  constructor(
    private readonly conversation: Conversation,
    private readonly stop: () => void,
  ) {}

  /** Says what goes on at the moment; nothing ends that. */
  tell(status: string, isBusy = true): void {
    this.status = status;
    this.isBusy = isBusy;
    this.body();
    this.conversation.changed();
  }

  put(draw: () => unknown): void {
    this.body().rows.push(draw);
    this.conversation.changed();
  }

  /** Shows a step while it is done. Answers how to say that it has ended. */
  step(label: string): (ok: boolean, summary: string) => void {
    const start = performance.now();
    const id = guidGenerator();
    const row: StepRow = { kind: 'step', key: id, stepId: id, label, isRunning: true };
    this.steps.push(row);
    this.put(() => stepRow(row));
    return (ok, summary) => {
      Object.assign(row, { ok, summary, isRunning: false, elapsedMs: performance.now() - start });
      this.conversation.changed();
    };
  }

  /** Steps that have no end yet end with the run. */
  end(ok: boolean): void {
    for (const row of this.steps) if (row.isRunning) Object.assign(row, { ok, isRunning: false });
    this.status = '';
  }

  /** Goes on in the same place until somebody else has said something. */
  private body(): Body {
    if (this.last && this.conversation.entries.at(-1) === this.last.card) return this.last;
    const rows: Body['rows'] = [];
    const card = this.conversation.addCard(
      (own) => html`<div class="qzAutopilotChatBody">${rows.map((draw) => draw())}${this.working(own)}</div>`,
    );
    this.last = { card, rows };
    return this.last;
  }

  private working(card: Card): unknown {
    if (!this.status || (this.last && card !== this.last.card)) return nothing;
    return html`<div class="qz-step ${this.isBusy ? 'is-busy' : ''}" role="status">
      ${this.isBusy ? html`<i class="qz-spinner"></i>` : nothing}<span class="qz-grow">${this.status}</span>
      <button class="qz-btn is-small qzAutopilotStop" @click=${this.stop}>Stop</button>
    </div>`;
  }
}
