import { html, nothing, render, type TemplateResult } from 'lit';
import { styleMap } from 'lit/directives/style-map.js';
import { plainLetters } from '#contract/search.ts';
import { type IconName, icon } from '../icons.ts';
import { asksForKeyList } from './canvas-focus.ts';
import { floatingParent } from './dialog.ts';
import { closePopovers, openPopover } from './popover.ts';

export interface MenuAction {
  label: string;
  run?: () => void;
  icon?: IconName;
  /** Shows in the place of an icon. */
  picture?: unknown;
  /** Shown, not listened to: "Ctrl D". */
  shortcut?: string;
  /** A second, quieter line. */
  hint?: string;
  /** Given, the action has a tick that is on or off. */
  checked?: boolean;
  disabled?: boolean;
  danger?: boolean;
  /** The font that the label is written in. */
  font?: string;
  /** A menu inside the menu. */
  items?: MenuItem[];
  /** Says what a field above its items finds among them. */
  search?: string;
  /** The item stands for all the others, and is hidden while somebody searches. */
  isForAll?: boolean;
}

/** `'line'` parts groups; what is `false` or missing is left out: `canEdit && { label: 'Rename' }`. */
export type MenuItem = MenuAction | 'line' | false | undefined;

/** Opens a menu under an element, or at the pointer of a `contextmenu` event. The same element again closes it. */
export function openMenu(anchor: HTMLElement | MouseEvent, items: MenuItem[], { head, search, none }: MenuTop = {}): void {
  if (!(anchor instanceof MouseEvent)) {
    const isByKey = anchor.matches(':focus-visible');
    const list = openList(anchor, items, { head, search, none })?.list;
    if (isByKey && !search) rowsOf(list)[0]?.focus();
    return;
  }
  anchor.preventDefault();
  if (items.every((item) => !item || item === 'line')) return;
  const point = pointOf(anchor);
  const opened = openList(point, items);
  opened?.lifetime.addEventListener('abort', () => point.remove());
  if (isMenuKey(anchor)) rowsOf(opened?.list)[0]?.focus();
}

/** Whether a menu was opened by its key: then there is no pointer, and the event lies in the middle of the focused element. */
export const isMenuKey = ({ type, button }: MouseEvent): boolean => type === 'contextmenu' && button < 0;

interface MenuTop {
  head?: TemplateResult | undefined;
  /** The `search` of an action that holds items. */
  search?: string | undefined;
  /** Stands where nothing is found. */
  none?: string | undefined;
}

/** The list of a row that holds items opens the same way, beside its row. */
function openList(
  place: HTMLElement,
  items: MenuItem[],
  { head, search, none }: MenuTop = {},
): { list: HTMLElement; lifetime: AbortSignal } | undefined {
  const list = document.createElement('div');
  list.className = 'qz-menu';
  list.role = 'menu';
  const shown = withoutLooseLines(items);
  const hasIcons = shown.some((item) => item !== 'line' && (item.icon || item.picture || item.checked !== undefined));
  const line = html`<div class="qz-menu-line" role="separator"></div>`;
  render(
    [head && [head, line], search && searchRow(search, list, none), shown.map((item) => (item === 'line' ? line : row(item, hasIcons)))],
    list,
  );
  const lifetime = openPopover(place, list);
  if (!lifetime) return undefined;
  list.addEventListener('keydown', useKey, { signal: lifetime });
  return { list, lifetime };
}

function row(
  { label, hint, run, icon: name, picture, shortcut, checked, disabled, danger, font, items, search, isForAll }: MenuAction,
  hasIcons: boolean,
): TemplateResult {
  const choose = ({ currentTarget, detail }: MouseEvent) => {
    const element = currentTarget as HTMLElement;
    if (disabled) return;
    if (!items) {
      closeAround(element);
      run?.();
    } else if (element.ariaExpanded !== 'true') {
      const inner = openList(element, items, { search })?.list;
      const isByKey = detail === 0;
      if (isByKey && !search) rowsOf(inner)[0]?.focus();
    }
  };
  const hover = ({ currentTarget }: Event) => {
    const element = currentTarget as HTMLElement;
    // The pointer may cross other rows on its way into an inner menu.
    setTimeout(() => {
      if (!element.matches(':hover') || element.ariaExpanded === 'true') return;
      element.focus({ preventScroll: true });
      if (items && !disabled) openList(element, items, { search });
    }, 120);
  };
  const shownIcon = checked ? 'check' : name;
  return html`<button
    class="qz-row ${danger ? 'is-danger' : ''}"
    role=${checked === undefined ? 'menuitem' : 'menuitemcheckbox'}
    tabindex="-1"
    data-label=${isForAll ? nothing : label}
    aria-checked=${checked ?? nothing}
    aria-disabled=${disabled ?? nothing}
    aria-haspopup=${items ? 'menu' : nothing}
    @click=${choose}
    @pointerenter=${hover}
  >
    ${shownIcon ? icon(shownIcon) : picture ? picture : hasIcons ? html`<i class="qz-icon"></i>` : nothing}<span class="qz-clip" style=${styleMap({ fontFamily: font && `"${font}"` })}>${label}${hint ? html`<small class="qz-menu-hint">${hint}</small>` : nothing}</span>
    ${shortcut ? html`<span class="qz-key">${shortcut}</span>` : nothing}${items ? icon('chevron-right') : nothing}
  </button>`;
}

/** The search field of a menu, which stays in view while the items scroll. Blanks, capitals and accents do not count. */
function searchRow(label: string, list: HTMLElement, none?: string): TemplateResult {
  const plain = (text = '') => plainLetters(text).replaceAll(/\s+/g, '');
  const find = ({ currentTarget }: Event) => {
    const sought = plain((currentTarget as HTMLInputElement).value);
    for (const each of list.querySelectorAll<HTMLElement>(':scope > .qz-row')) each.hidden = !plain(each.dataset.label).includes(sought);
    const nothingFound = list.querySelector<HTMLElement>(':scope > [role="status"]');
    if (nothingFound) nothingFound.hidden = rowsOf(list).length > 0;
  };
  const press = (event: KeyboardEvent) => {
    if (event.key === 'Escape' || event.key === 'Tab') return;
    event.stopPropagation();
    const [first] = rowsOf(list);
    if (event.key !== 'ArrowDown' && event.key !== 'Enter') return;
    event.preventDefault();
    if (event.key === 'Enter') first?.click();
    else first?.focus();
  };
  return html`<label class="qz-field qz-menu-search"
      >${icon('search')}<input type="search" autofocus aria-label=${label} placeholder=${label} @input=${find} @keydown=${press} /></label
    >${none ? html`<p class="qz-menu-hint" role="status" hidden>${none}</p>` : nothing}`;
}

function useKey(event: KeyboardEvent): void {
  const list = event.currentTarget as HTMLElement;
  const outer = list.parentElement?.closest('.qz-menu');
  const rows = rowsOf(list);
  const at = rows.indexOf(event.target as HTMLElement);
  const keys: Record<string, () => void> = {
    ArrowDown: () => rows[(at + 1) % rows.length]?.focus(),
    ArrowUp: () => rows.at(at < 0 ? -1 : at - 1)?.focus(),
    Home: () => rows[0]?.focus(),
    End: () => rows.at(-1)?.focus(),
    ArrowRight: () => rows[at]?.ariaHasPopup === 'menu' && rows[at].click(),
    ArrowLeft: () => outer && closePopovers(outer),
    Tab: () => closeAround(list),
  };
  const startsWithKey = (row: HTMLElement) => row.textContent?.trim().toLowerCase().startsWith(event.key.toLowerCase());
  const use = keys[event.key] ?? (() => [...rows.slice(at + 1), ...rows].find(startsWithKey)?.focus());
  if (event.key === 'Escape' || asksForKeyList(event)) return;
  // The keys of an open menu are its own; Enter and Space press the row.
  event.stopPropagation();
  if (event.key === 'Enter' || event.key === ' ') return;
  event.preventDefault();
  use();
}

/** Closes the whole menu that an element lies in. */
function closeAround(element: Element): void {
  let menu = element.closest('.qz-menu');
  for (let outer = menu; outer; outer = outer.parentElement?.closest('.qz-menu') ?? null) menu = outer;
  if (menu?.parentElement) closePopovers(menu.parentElement);
}

const rowsOf = (list: Element | undefined): HTMLElement[] => [
  ...(list?.querySelectorAll<HTMLElement>(':scope > .qz-row:not([hidden])') ?? []),
];

/** Menus are placed beside an element: at the pointer, one without a size. */
function pointOf(event: MouseEvent): HTMLElement {
  const { x, y } = isMenuKey(event) ? placeInList(event) : event;
  const point = document.createElement('i');
  point.style.cssText = `position: fixed; left: ${x}px; top: ${y}px`;
  floatingParent().append(point);
  return point;
}

/** A list has the focus as a whole, and one of its rows is meant. */
function placeInList(event: MouseEvent): { x: number; y: number } {
  const row = document.getElementById((event.target as Element).getAttribute('aria-activedescendant') ?? '');
  if (!row) return event;
  const { left, bottom } = row.getBoundingClientRect();
  return { x: left, y: bottom };
}

/** A line stands only between two actions. */
function withoutLooseLines(items: MenuItem[]): (MenuAction | 'line')[] {
  const shown = items.filter((item) => item !== false && item !== undefined);
  const first = shown.findIndex((item) => item !== 'line');
  return shown.filter((item, index) => item !== 'line' || (index > first && shown[index + 1] !== undefined && shown[index + 1] !== 'line'));
}

/** A tool that opens a menu, whose items are made at that moment. */
export const menuButton = (label: string, sign: IconName, items: () => MenuItem[]): TemplateResult =>
  html`<button class="qz-tool" aria-label=${label} aria-haspopup="menu" @click=${({ currentTarget }: Event) => openMenu(currentTarget as HTMLElement, items())}>
    ${icon(sign)}
  </button>`;
