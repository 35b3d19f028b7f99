import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { toolButton } from '#common/widgets/controls.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { packIcon } from '../../window/pack-icon.ts';
import type { ComponentList } from './ComponentList.ts';

const shownRecent = 5;

/** The head of the list: the name of the category, which leads to all others, and what can be done with it. */
export function packChooser(list: ComponentList): unknown {
  const { currentCategoryObj: pack, categories, currentCategory, editor } = list;
  const choose = ({ currentTarget }: Event) => {
    if (list.hasService && editor.hasFeature('packController')) return list.withPacks((packs) => packs.openPackListing());
    const items = categories.map(({ id, name }) => ({ label: name, checked: id === currentCategory, run: () => list.viewCategory(id) }));
    return openMenu(currentTarget as HTMLElement, items);
  };
  const actions = ({ currentTarget }: Event) => list.withPacks((packs) => openMenu(currentTarget as HTMLElement, packs.actions()));
  const applySkill = async () => (await editor.use('aiManagerController'))?.applySkillByID(pack?.linkedSkillId ?? '');
  const hasSkill = pack?.linkedSkillId && list.hasService && editor.hasFeature('aiManagerController');
  return html`<div class="qz-line">
    <button class="qz-btn palette-pack" aria-description="Category" @click=${choose}>
      <span class="qz-clip qz-grow">${pack?.name ?? '…'}</span>${icon('chevron-down')}
    </button>
    ${hasSkill ? toolButton('Apply the skill of this pack', 'wand', applySkill) : nothing}
    ${pack?.modify && !qz_main.SUGGESTMODE ? toolButton('Pack actions', 'dots', actions) : nothing}
  </div>`;
}

/** The bar below the list: the project's symbols, the packs that it has used last, and the way to more. */
export function recentPackBar(list: ComponentList): unknown {
  const { currentCategory, editor } = list;
  if (!list.hasService || !editor.hasFeature('packController')) return nothing;
  // Ordered as in the list of categories, the buttons keep their places while the user goes from one to another.
  const places = list.categories.map(({ id }) => id);
  const recent = list.recentPacks.slice(0, shownRecent).sort((one, other) => places.indexOf(one.id) - places.indexOf(other.id));
  const button = (label: string, face: unknown, isOn: boolean, press: () => unknown) =>
    html`<button class="qz-tool" aria-label=${label} aria-pressed=${isOn} @click=${press}>${face}</button>`;
  const showsSymbols = currentCategory === editor.projectObj?.id;
  return html`<div class="qz-packs" role="group" aria-label="Recent packs">
    ${qz_main.FILEMODE ? nothing : button('Saved components', icon('components'), showsSymbols, () => list.openSavedComponents())}
    ${recent.map((pack) => button(pack.name, packIcon(pack), pack.id === currentCategory, () => list.viewCategory(pack.id)))}
    ${toolButton('More packs', 'plus', () => list.withPacks((packs) => packs.openPackListing()))}
  </div>`;
}
