import { html, nothing, render, type TemplateResult } from 'lit';
import { type IconName, icon } from '#common/icons.ts';
import { type Example, QZ_AIExamples } from './examples.ts';
import { type AICategory, QZ_AITypes } from './types.ts';

/** Cards from which one picks what Veka is to make: a category, then a type, then perhaps an example. Nothing is sent by that. */
export class TypeExplorer {
  readonly element = Object.assign(document.createElement('div'), { className: 'assistant-types' });
  private category: AICategory | undefined;
  /** The list whose examples are wanted; one that comes later is passed over. */
  private wanted = '';
  private examples: readonly Example[] = [];
  private areExamplesOpen = false;

  constructor(
    /** Gets the words for the composer. */
    private readonly pick: (words: string) => unknown,
    private readonly types = QZ_AITypes,
    /** The user's own agent makes it, which makes no pictures. */
    private readonly isLocal = (): boolean => false,
  ) {
    this.renderNow();
  }

  /** Every category, or the types of one. */
  show(category?: AICategory): void {
    this.category = category;
    this.wanted = '';
    this.examples = [];
    this.areExamplesOpen = false;
    this.renderNow();
    this.element.querySelector('.qzHVOTypeRow')?.scrollTo({ left: 0 });
  }

  /** The card whose examples are open closes them again. */
  async showExamples(id: string): Promise<void> {
    if (id === this.wanted && this.examples.length > 0) {
      this.areExamplesOpen = !this.areExamplesOpen;
      this.renderNow();
      return;
    }
    this.wanted = id;
    this.examples = [];
    this.areExamplesOpen = false;
    this.renderNow();
    const examples = await QZ_AIExamples.load(id);
    if (this.wanted !== id) return;
    this.examples = examples;
    this.areExamplesOpen = examples.length > 0;
    this.renderNow();
  }

  renderNow(): void {
    const { category, examples, areExamplesOpen } = this;
    const toggle = () => this.showExamples(this.wanted);
    render(
      html`<div class="qz-line">
          <span class="qz-quiet qz-grow" id="qzHVOTypeExplorerLabel">${category?.name ?? 'Generate this for me'}</span>
          ${
            examples.length > 0
              ? html`<button id="qzHVOTypeExamplesBtn" class="qz-btn is-plain is-small" aria-expanded=${areExamplesOpen} @click=${toggle}>
                  Examples${icon(areExamplesOpen ? 'chevron-up' : 'chevron-down')}
                </button>`
              : nothing
          }
        </div>
        <div class="qzHVOTypeRow" role="group" aria-label=${category?.name ?? 'What Veka can make'} @wheel=${scrollSideways}>${category ? this.typesOf(category) : this.categories()}</div>
        ${areExamplesOpen ? this.exampleList() : nothing}`,
      this.element,
    );
  }

  private categories(): TemplateResult[] {
    return afterDiagrams(this.types).map((category) => card(category.short ?? category.name, category.icon, () => this.show(category)));
  }

  private typesOf({ children, icon: usual }: AICategory): TemplateResult[] {
    const choose = (prompt: string, ex: string) => () => {
      this.pick(prompt);
      void this.showExamples(ex);
    };
    return [
      card('All types', 'arrow-left', () => this.show(), 'All categories'),
      ...children
        .filter(({ localHide }) => !localHide || !this.isLocal())
        .map(({ name, short, prompt, ex, icon: own }) => card(short ?? name, own ?? usual, choose(prompt, ex))),
    ];
  }

  private exampleList(): TemplateResult {
    const use = (prompt: string) => () => {
      this.areExamplesOpen = false;
      this.renderNow();
      this.pick(prompt);
    };
    return html`<div id="qzHVOTypeExamplesMenu">
      ${this.examples.map(({ label, prompt }) => html`<button class="qz-row qzHVOTypeExampleItem" title=${prompt} @click=${use(prompt)}><span class="qz-clip">${label}</span></button>`)}
    </div>`;
  }
}

/** The wheel of a mouse only knows up and down. */
function scrollSideways(event: WheelEvent): void {
  if (event.deltaX === 0) (event.currentTarget as Element).scrollBy({ left: event.deltaY });
}

const card = (label: string, name: IconName, press: () => unknown, tip?: string) =>
  html`<button class="qzHVOTypeCard" title=${tip ?? nothing} @click=${press}>${icon(name, 'large')}<span class="qzHVOTypeCardLabel">${label}</span></button>`;

/** Sorts the types for a chat, in which diagrams come before screens. */
export function afterDiagrams(types: readonly AICategory[]): readonly AICategory[] {
  const [ui, diagrams] = ['ui', 'diagrams'].map((id) => types.findIndex((category) => category.id === id)) as [number, number];
  const screens = types[ui];
  if (!screens || ui > diagrams) return types;
  return types.flatMap((category, index) => (index === ui ? [] : index === diagrams ? [category, screens] : [category]));
}
