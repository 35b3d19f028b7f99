import { html, nothing, type TemplateResult } from 'lit';
import { type IconName, icon } from '../icons.ts';

export interface CardContent {
  name: string;
  /** A second, quieter line. */
  detail?: string;
  /** An address, or something drawn. */
  picture?: string | TemplateResult;
  icon?: IconName;
  /** Marks and small buttons behind the name. */
  tools?: unknown;
}

/** A project, page or file in a grid of cards; a press anywhere but on its tools opens it. */
export function card({ name, detail, picture, icon: iconName, tools }: CardContent, open: () => void): TemplateResult {
  const press = ({ target }: Event) => {
    if (!(target as Element).closest('.qz-card-foot button')) open();
  };
  const image = typeof picture === 'string' ? cardImage(picture) : picture;
  return html`<article class="qz-card" @click=${press}>
    <button class="qz-card-picture" aria-label=${name}>${image ?? nothing}</button>
    <div class="qz-card-foot">
      ${iconName ? icon(iconName) : nothing}<span class="qz-clip qz-grow"><b>${name}</b>${detail ? html`<small>${detail}</small>` : nothing}</span>${tools}
    </div>
  </article>`;
}

/** The picture of a card. Where it cannot be fetched, as when another tool's address has expired, its place stays plain. */
export const cardImage = (address: string): TemplateResult =>
  html`<img src=${address} alt="" loading="lazy" decoding="async" @load=${showIfWhole} @error=${showIfWhole} />`;

function showIfWhole({ type, target }: Event): void {
  (target as HTMLElement).style.visibility = type === 'error' ? 'hidden' : '';
}
