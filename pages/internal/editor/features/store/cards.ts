import { pictureIfAny } from '#common/widgets/picture-if-any.ts';
import './store.css';
import { html, nothing, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import type { QZ_StoreTemplate } from '#common/records/stored-components.ts';
import { card } from '#common/widgets/card.ts';
import { storeCategories } from '#contract/store.ts';

export const categoryNames = ({ type }: QZ_StoreTemplate): string[] =>
  type.split(',').flatMap((key) => (key.trim() ? (Reflect.get(storeCategories, key.trim()) ?? key.trim()) : []));

export const isAdded = ({ packId }: QZ_StoreTemplate): boolean => qz_main.componentList?.findCategory(packId) !== undefined;

/** An icon shows where a picture is missing. */
export function storeItemPicture({ itemType }: QZ_StoreTemplate, address: string): TemplateResult {
  return html`${pictureIfAny(address)}<span class="store-stand-in">${icon(itemType === 'uipack' ? 'components' : 'template', 'large')}</span>`;
}

export function storeCard(item: QZ_StoreTemplate, open: (item: QZ_StoreTemplate) => unknown): TemplateResult {
  const mark = isAdded(item) ? html`<span class="qz-tag">${icon('check')} Added</span>` : nothing;
  const detail = [categoryNames(item)[0], item.author].filter(Boolean).join(' · ');
  const tools = item.approved ? mark : html`<span class="qz-tag">In review</span>`;
  const content = { name: item.name || 'Untitled', detail, picture: storeItemPicture(item, item.thumbnailURL), tools };
  return html`<div id="qzStoreItem${item.id}" class="store-card">${card(content, () => open(item))}</div>`;
}
