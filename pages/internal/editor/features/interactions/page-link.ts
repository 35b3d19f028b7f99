/*
 * Draws the button that tells which page a click leads to, and the menus that change it. For a
 * list the links are read from `linkArray` and the menu has a submenu for each item. For anything
 * else the first page link among the click actions counts, and the pages stand in the menu
 * directly. Both ways share `pageChoice`, which knows nothing of how a link is stored: it calls
 * `choose` with a page, or without one to remove the link. Undefined, null and a page stay
 * distinct throughout, as "no link", "page is gone" and "page is there".
 */
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { toolButton } from '#common/widgets/controls.ts';
import { type MenuItem, openMenu } from '#common/widgets/menu.ts';
import { hasItems, type Items, itemsOf } from '../../components/base/items.ts';
import { getRefactoredText, layerName } from '../../components/base/layers.ts';
import { type ActionSource, actionsOf, createMigrateAction } from '../../model/interactions.ts';
import { isGroup, type Owner } from '../../model/PropertyStore.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import type { InteractController } from './InteractController.ts';

type List = QZ_Component & Items;

/** The number of pages from which on the menu can be searched. */
const many = 9;

/** The button near the top of the panel: a press, and the page. A list leads by its items. */
export function pageLink(interact: InteractController, owner: Owner): unknown {
  // Groups are ruled out first, since only a component can have items.
  const isList = !isGroup(owner) && hasItems(owner);
  // Filtering out undefined alone keeps null, so that a link to a deleted page is named as such on
  // the button. For a list, `linkedPages` has already dropped both.
  const linked = isList ? linkedPages(owner) : [pageOf(sourceOf(owner))].filter((page) => page !== undefined);
  const names = linked.map((page) => page?.pageName ?? 'A deleted page').join(', ');
  const open = ({ currentTarget }: Event) => {
    const items = isList ? itemMenus(interact, owner) : pageItems(interact, sourceOf(owner));
    // The search looks for pages, but the first level of a list's menu holds its items, so a list
    // never gets it. For the others it appears from 9 pages on.
    const isLong = !isList && QZ_PagePool.getPages().size() >= many;
    openMenu(currentTarget as HTMLElement, items, isLong ? { search: 'Search pages' } : {});
  };
  const [page, other] = linked;
  // The arrow needs one clear destination. With two linked items, or with a page that is gone, it
  // is left out.
  const goOn = page && !other ? toolButton('Open the page', 'arrow-right', () => void interact.editor.viewPage(page)) : nothing;
  return html`<div class="interact-page is-wide">
    <button class="qz-btn" aria-haspopup="menu" aria-label=${names ? `Leads to ${names}` : 'Link to page…'} @click=${open}>
      ${icon('link')}<span class="qz-clip">${names || 'Link to page…'}</span>
    </button>
    ${goOn}
  </div>`;
}

/** The source of the actions; in a table the selected cell or column. */
const sourceOf = (owner: Owner): ActionSource => ({ owner, item: isGroup(owner) ? undefined : owner.selectedTarget?.item });

/** Undefined where a click leads to no page, and null where that page is gone. */
function pageOf(source: ActionSource): QZ_Page | null | undefined {
  // Where a click has several page links, the first one decides what the button shows.
  const link = actionsOf(source, 'qz_event_mouseclick').find(({ type }) => type === 'pagelink');
  return link && QZ_PagePool.getPage(link.pageid ?? '');
}

/**
 * While `pageSetLink` is off, an item counts as unlinked even if `linkArray` still holds a text
 * for it.
 */
const pageOfItem = (list: List, index: number): QZ_Page | null | undefined => {
  const link = list.pageSetLink ? createMigrateAction(list.linkArray[index]) : undefined;
  return link?.type === 'pagelink' ? QZ_PagePool.getPage(link.pageid ?? '') : undefined;
};

const linkedPages = (list: List) => itemsOf(list).flatMap(({ index }) => pageOfItem(list, index) ?? []);

function pageItems(interact: InteractController, source: ActionSource): MenuItem[] {
  const present = pageOf(source);
  // Without a page, `leadTo` gets undefined, which is how "Remove link" reaches it.
  const choose = (page?: QZ_Page) => interact.leadTo(source, page?.eid);
  return [
    ...pageChoice(interact, present, choose, layerName(source.owner)),
    'line',
    {
      label: 'Web address…',
      icon: 'world',
      isForAll: true,
      run: () => void interact.addAction({ ...source, event: 'qz_event_mouseclick' }, 'weblink'),
    },
  ];
}

function itemMenus(interact: InteractController, list: List): MenuItem[] {
  return itemsOf(list).map(({ text, index }) => {
    const name = getRefactoredText(text).trim() || `Item ${index + 1}`;
    // An item stores its link as text, so the page is turned into one by `linkText`. The empty
    // text clears the link.
    const choose = (page?: QZ_Page) =>
      interact.setItemLink(list, index, page ? interact.linkText({ type: 'pagelink', pageid: page.eid }) : '');
    const present = pageOfItem(list, index);
    return { label: name, icon: present ? 'arrow-right' : 'link', items: pageChoice(interact, present, choose, name) };
  });
}

/** All pages but the open one, a new one that is named after what leads there, and the way out. */
function pageChoice(
  { editor }: InteractController,
  present: QZ_Page | null | undefined,
  choose: (page?: QZ_Page) => void,
  name: string,
): MenuItem[] {
  // Folders cannot be led to. The open page is left out unless the link already leads to it,
  // because otherwise no entry would be checked.
  const pages = QZ_PagePool.getPages().data.filter((page) => !page.folder && (page !== editor.page || page === present));
  const add = async () => {
    // Either step may yield nothing, the controller or the page. The link is then left as it was.
    const page = await (await editor.use('pageController'))?.addNamedPage(name);
    if (page) choose(page);
  };
  // The comparison with undefined is deliberate: a link to a deleted page gives null and must
  // still be removable. Without the right to change the site map, "New page" is left out.
  return [
    ...pages.map((page) => ({ label: page.pageName, icon: 'file' as const, checked: page === present, run: () => choose(page) })),
    'line',
    editor.rights.mayChangeSiteMap && { label: 'New page', icon: 'plus', isForAll: true, run: () => void add() },
    present !== undefined && { label: 'Remove link', icon: 'x', isForAll: true, run: () => choose() },
  ];
}
