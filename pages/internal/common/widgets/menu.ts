import { html, nothing, render, type TemplateResult } from 'lit';
import { type IconName, icon } from '../icons.ts';
import { floatingParent } from './dialog.ts';

export interface MenuAction {
  label: string;
  run?: () => void;
  icon?: IconName;
  /** Shown, not listened to: "Ctrl D". */
  shortcut?: string;
  /** Given, the action has a tick that is on or off. */
  checked?: boolean;
  disabled?: boolean;
  danger?: boolean;
  /** A menu inside the menu. */
  items?: MenuItem[];
}

/** `'line'` parts groups; what is `false` or missing is left out: `canEdit && { label: 'Rename' }`. */
export type MenuItem = MenuAction | 'line' | false | undefined;

let current: { anchor: HTMLElement | MouseEvent; close(): void } | undefined;

/** Opens a menu under an element, or at the pointer of a `contextmenu` event. The same element again closes it. */
export function openMenu(anchor: HTMLElement | MouseEvent, items: MenuItem[], { head }: { head?: TemplateResult } = {}): void {
  const isSecondPress = current?.anchor === anchor;
  closeMenu();
  if (isSecondPress) return;

  const end = new AbortController();
  const focusBefore = document.activeElement as HTMLElement | null;
  const place = anchor instanceof MouseEvent ? pointOf(anchor) : anchor;
  if (anchor instanceof MouseEvent) anchor.preventDefault();
  else anchor.ariaExpanded = 'true';
  const menu = showList(items, place, floatingParent(), head);
  menu.focus({ preventScroll: true });
  current = {
    anchor,
    close() {
      current = undefined;
      end.abort();
      const hadFocus = menu.contains(document.activeElement);
      menu.remove();
      if (anchor instanceof MouseEvent) place.remove();
      else anchor.ariaExpanded = 'false';
      if (hadFocus) focusBefore?.focus({ preventScroll: true });
    },
  };

  const closeFromOutside = ({ target }: Event) => {
    if (!menu.contains(target as Node) && !place.contains(target as Node)) closeMenu();
  };
  for (const type of ['pointerdown', 'focusin', 'wheel']) {
    document.addEventListener(type, closeFromOutside, { capture: true, passive: true, signal: end.signal });
  }
  window.addEventListener('blur', closeMenu, { signal: end.signal });
  menu.addEventListener('keydown', useKey, { signal: end.signal });
}

export function closeMenu(): void {
  current?.close();
}

/** One list of rows; the list of an open row hangs inside it. */
function showList(items: MenuItem[], place: HTMLElement, parent: Element, head?: TemplateResult): HTMLElement {
  const list = document.createElement('div');
  list.className = 'qz-menu';
  list.role = 'menu';
  list.popover = 'manual';
  list.tabIndex = -1;
  const shown = withoutLooseLines(items);
  const hasIcons = shown.some((item) => item !== 'line' && (item.icon || item.checked !== undefined));
  const line = html`<div class="qz-menu-line" role="separator"></div>`;
  render([head && [head, line], shown.map((item) => (item === 'line' ? line : row(item, hasIcons)))], list);
  parent.append(list);
  list.showPopover({ source: place });
  return list;
}

function row({ label, run, icon: name, shortcut, checked, disabled, danger, items }: MenuAction, hasIcons: boolean): TemplateResult {
  const choose = ({ currentTarget, detail }: MouseEvent) => {
    if (disabled) return;
    if (items) return openInner(currentTarget as HTMLElement, items, detail === 0);
    closeMenu();
    run?.();
  };
  const hover = ({ currentTarget }: Event) => {
    const element = currentTarget as HTMLElement;
    element.focus({ preventScroll: true });
    // The pointer may cross other rows on its way into the inner menu.
    setTimeout(() => {
      if (!element.matches(':hover')) return;
      if (items && !disabled) openInner(element, items, false);
      else closeInner(element.parentElement);
    }, 120);
  };
  const shownIcon = checked ? 'check' : name;
  return html`<button
    class="qz-row ${danger ? 'is-danger' : ''}"
    role=${checked === undefined ? 'menuitem' : 'menuitemcheckbox'}
    tabindex="-1"
    aria-checked=${checked ?? nothing}
    aria-disabled=${disabled ?? nothing}
    aria-haspopup=${items ? 'menu' : nothing}
    @click=${choose}
    @pointerenter=${hover}
  >
    ${shownIcon ? icon(shownIcon) : hasIcons ? html`<i class="qz-icon"></i>` : nothing}<span class="qz-clip">${label}</span>
    ${shortcut ? html`<span class="qz-key">${shortcut}</span>` : nothing}${items ? icon('chevron-right') : nothing}
  </button>`;
}

function openInner(row: HTMLElement, items: MenuItem[], takesFocus: boolean): void {
  const list = row.parentElement;
  if (!list) return;
  if (row.ariaExpanded !== 'true') {
    closeInner(list);
    row.ariaExpanded = 'true';
    showList(items, row, list);
  }
  if (takesFocus) rowsOf(list.querySelector(':scope > .qz-menu'))[0]?.focus();
}

function closeInner(list: Element | null): void {
  list?.querySelector(':scope > .qz-menu')?.remove();
  const row = list?.querySelector<HTMLElement>(':scope > [aria-expanded="true"]');
  if (row) row.ariaExpanded = 'false';
}

function useKey(event: KeyboardEvent): void {
  const list = (event.target as Element).closest('.qz-menu');
  const outer = list?.parentElement?.closest('.qz-menu');
  const rows = rowsOf(list);
  const at = rows.indexOf(event.target as HTMLElement);
  const close = () => {
    rowsOf(outer)
      .find((row) => row.ariaExpanded === 'true')
      ?.focus();
    closeInner(outer ?? null);
  };
  const keys: Record<string, () => void> = {
    ArrowDown: () => rows[(at + 1) % rows.length]?.focus(),
    ArrowUp: () => rows.at(at < 0 ? -1 : at - 1)?.focus(),
    Home: () => rows[0]?.focus(),
    End: () => rows.at(-1)?.focus(),
    ArrowRight: () => rows[at]?.ariaHasPopup === 'menu' && rows[at].click(),
    ArrowLeft: () => outer && close(),
    Escape: () => (outer ? close() : closeMenu()),
    Tab: closeMenu,
  };
  const startsWithKey = (row: HTMLElement) => row.textContent?.trim().toLowerCase().startsWith(event.key.toLowerCase());
  const use = keys[event.key] ?? (() => [...rows.slice(at + 1), ...rows].find(startsWithKey)?.focus());
  // The keys of an open menu are its own; Enter and Space press the row.
  event.stopPropagation();
  if (event.key === 'Enter' || event.key === ' ') return;
  event.preventDefault();
  use();
}

const rowsOf = (list: Element | null | undefined): HTMLElement[] => [...(list?.querySelectorAll<HTMLElement>(':scope > .qz-row') ?? [])];

/** Menus are placed beside an element: at the pointer, one without a size. */
function pointOf({ clientX, clientY }: MouseEvent): HTMLElement {
  const point = document.createElement('i');
  point.style.cssText = `position: fixed; left: ${clientX}px; top: ${clientY}px`;
  floatingParent().append(point);
  return point;
}

/** A line stands only between two actions. */
function withoutLooseLines(items: MenuItem[]): (MenuAction | 'line')[] {
  const shown = items.filter((item) => item !== false && item !== undefined);
  return shown.filter((item, index) => item !== 'line' || (index > 0 && shown[index + 1] !== undefined && shown[index + 1] !== 'line'));
}
