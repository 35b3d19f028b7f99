import './format-cards.css';
import { html, type TemplateResult } from 'lit';
import { type IconName, icon } from '#common/icons.ts';

export interface FormatCard {
  readonly label: string;
  readonly hint: string;
  readonly icon: IconName;
}

/** The cards for the formats in which a document can be exported. */
export const formatCards = <Card extends FormatCard>(cards: readonly Card[], pick: (card: Card) => unknown): TemplateResult =>
  html`<div class="format-cards">
    ${cards.map((card) => html`<button @click=${() => pick(card)}>${icon(card.icon, 'large')}<b>${card.label}</b><span>${card.hint}</span></button>`)}
  </div>`;
