/*
 * Draws a row of category cards and one shared popup that lists the types of the current category.
 * Pointer, focus and click all lead to `showCategory`, which fills the popup if needed, reveals
 * it, redraws the row and then places it. Leaving the element or choosing a type hides the popup
 * again. The `aria-expanded` mark on the cards comes from the same state, and the keyboard
 * handling finds the current card by it.
 */
import '#subjects/assistant/assistant.css';
import { html, render } from 'lit';
import { icon } from '#common/icons.ts';
import { type AICategory, type AIType, QZ_AITypes } from '#subjects/assistant/types.ts';

/** Cards of what Veka can make: a row of categories, and the types of the one that is pointed at. */
export class TypeCards {
  readonly element = Object.assign(document.createElement('div'), { className: 'start-ai-types' });
  private readonly popup = Object.assign(document.createElement('div'), { className: 'start-ai-popup', hidden: true });
  /** The category whose types were drawn last. */
  private activeCategory = '';

  constructor(
    private readonly pick: (type: AIType) => unknown,
    private readonly aiTypes: readonly AICategory[] = QZ_AITypes,
  ) {
    this.element.addEventListener('pointerleave', () => this.hideCategory());
    this.element.addEventListener('focusout', ({ relatedTarget }) => {
      // Focus that moves between a card and the popup stays inside and hides nothing. A null
      // target, where focus goes nowhere, counts as outside.
      if (!this.element.contains(relatedTarget as Node | null)) this.hideCategory();
    });
    this.element.addEventListener('keydown', (event) => this.pressKey(event));
    this.renderTypeExplorer();
  }

  renderTypeExplorer(): void {
    const card = ({ id, name, short, icon: picture }: AICategory) => {
      const show = ({ currentTarget }: Event) => this.showCategory(id, currentTarget as HTMLElement);
      return html`<button class="qzHVOTypeCard" data-category=${id} aria-haspopup="true" aria-expanded=${id === this.activeCategory && !this.popup.hidden}
        @pointerenter=${show} @focus=${show} @click=${show}>
        ${icon(picture, 'large')}<span class="qzHVOTypeCardLabel">${short ?? name}</span>
      </button>`;
    };
    render(
      html`<div class="qzHVOTypeRow" role="group" aria-label="What Veka can make">${this.aiTypes.map(card)}</div>${this.popup}`,
      this.element,
    );
  }

  /** Pointing at the same card again draws nothing anew. */
  showCategory(id: string, card: HTMLElement): void {
    const category = this.aiTypes.find((each) => each.id === id);
    if (!category) return;
    // Compared before the field takes the new id on the next line; the other way round the popup
    // would keep the old types.
    if (id !== this.activeCategory) this.drawTypes(category);
    this.activeCategory = id;
    this.popup.hidden = false;
    this.renderTypeExplorer();
    // Comes last because a hidden popup has no width to measure.
    this.positionCategoryPopup(card);
  }

  hideCategory(): void {
    // `activeCategory` stays, so showing the same category later finds its types still drawn.
    this.popup.hidden = true;
    this.renderTypeExplorer();
  }

  /** Places the popup under its card, within the row. */
  positionCategoryPopup(card: HTMLElement): void {
    const { popup, element } = this;
    const [around, { left, width, bottom }] = [element.getBoundingClientRect(), card.getBoundingClientRect()];
    const { offsetWidth } = popup;
    const middle = left - around.left + width / 2 - offsetWidth / 2;
    // Centres the popup under the card and keeps it inside the row. With a row at 100 that is 800
    // wide, a card at 700 that is 160 wide and a popup of 300, the middle gives 530 and the limit
    // 500, so it lands at 500px. A popup wider than the row starts at 0.
    popup.style.left = `${Math.max(0, Math.min(middle, around.width - offsetWidth))}px`;
    popup.style.top = `${bottom - around.top + 8}px`;
  }

  /** The Tab key goes along the categories, the arrows into the types of one. */
  private pressKey(event: KeyboardEvent): void {
    if (this.popup.hidden) return;
    const card = this.element.querySelector<HTMLElement>('[aria-expanded="true"]');
    const types = [...this.popup.querySelectorAll('button')];
    // On a category card this is -1, so ArrowDown leads to the first type. On the first type
    // ArrowUp finds none before it and goes back to the card.
    const at = types.indexOf(event.target as HTMLButtonElement);
    const next = { ArrowDown: types[at + 1], ArrowUp: types[at - 1] ?? card, Escape: card }[event.key];
    // After the last type ArrowDown has no target, and Escape on the card itself is left to the
    // browser, which can then close the layer.
    if (!next || next === event.target) return;
    // Nor does Escape close the whole layer.
    event.preventDefault();
    next.focus();
  }

  private drawTypes({ name, icon: usual, children }: AICategory): void {
    const type = (each: AIType) => {
      const choose = () => {
        // No pointer leaves on a touch screen.
        this.hideCategory();
        this.pick(each);
      };
      return html`<button class="qz-row" data-prompt=${each.prompt} data-ex=${each.ex} @click=${choose}>
        ${icon(each.icon ?? usual)}<span class="qz-clip">${each.name}</span>
      </button>`;
    };
    // Two or four types stand in two columns; three, or more than four, do not.
    const inTwoColumns = children.length % 2 === 0 && children.length <= 4;
    this.popup.classList.toggle('is-in-two', inTwoColumns);
    render(html`<h3 class="qz-heading">${name}</h3><div>${children.map(type)}</div>`, this.popup);
  }
}
