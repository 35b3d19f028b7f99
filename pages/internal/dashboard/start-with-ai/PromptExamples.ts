import { html, nothing, render } from 'lit';
import { icon } from '#common/icons.ts';
import { type Example, QZ_AIExamples } from '#subjects/assistant/examples.ts';

/** A strip of finished prompts for one type. */
export class PromptExamples {
  readonly element = Object.assign(document.createElement('div'), { className: 'start-ai-examples', hidden: true });
  /** The list that shows, or is wanted; one that comes later is passed over. */
  private exampleType = '';
  private examples: readonly Example[] = [];
  private isFolded = false;

  constructor(private readonly pick: (prompt: string) => unknown) {}

  /** The list that shows already folds away; without an id there is none. */
  async showExamples(id: string): Promise<void> {
    if (id && id === this.exampleType && this.examples.length > 0) {
      this.toggleExamples();
      return;
    }
    this.exampleType = id;
    this.examples = [];
    this.isFolded = false;
    if (!id) return this.renderNow();
    const examples = await QZ_AIExamples.load(id);
    if (id !== this.exampleType) return;
    this.examples = examples;
    this.renderNow();
    this.element.querySelector('.start-ai-chips')?.scrollTo({ left: 0 });
  }

  toggleExamples(): void {
    this.isFolded = !this.isFolded;
    this.renderNow();
  }

  private renderNow(): void {
    const { examples, isFolded } = this;
    this.element.hidden = examples.length === 0;
    const chip = ({ label, prompt }: Example) =>
      html`<button class="qz-btn" title=${prompt} @click=${() => this.pick(prompt)}>${label}</button>`;
    render(
      html`<button class="qz-btn is-plain" aria-expanded=${!isFolded} @click=${() => this.toggleExamples()}>
          Examples${icon(isFolded ? 'chevron-down' : 'chevron-up')}
        </button>
        ${isFolded ? nothing : html`<div class="start-ai-chips">${examples.map(chip)}</div>`}`,
      this.element,
    );
  }
}
