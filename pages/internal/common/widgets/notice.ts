import { html, render } from 'lit';
import { type IconName, icon } from '../icons.ts';
import { getFloatingBottomLimit } from '../utils/canvas-layout.ts';
import { takeStoredText, writeStoredText } from '../utils/storage.ts';
import { floatingParent } from './dialog.ts';
import { withQuotedNames } from './quoted-names.ts';

export interface NoticeOptions {
  icon?: IconName;
  /** The name of its one button. Ctrl+Z presses "Undo", too, unless the user has done something else since. */
  action?: string;
  run?: () => void;
  /** In milliseconds; the pointer or the focus on the notice holds it. */
  time?: number;
}

let region: HTMLElement | undefined;
let timer = 0;
let undoing = new AbortController();

/** Shows a notice of one sentence for a moment. A newer one replaces it. */
export function notice(text: string, { icon: iconName, action, run, time = action ? 6000 : 2500 }: NoticeOptions = {}): void {
  region ??= createRegion();
  const act = () => {
    hide();
    run?.();
  };
  const content = html`<div class="qz-notice">
    ${iconName && icon(iconName)}<span>${withQuotedNames(text)}</span>${action && html`<button @click=${act}>${action}</button>`}
  </div>`;
  render(content, region);
  placeNotice();
  undoing.abort();
  if (action === 'Undo') undoByKey(act);
  const hideLater = () => {
    clearTimeout(timer);
    timer = window.setTimeout(() => (region?.matches(':hover, :focus-within') ? hideLater() : hide()), time);
  };
  hideLater();
}

/** The text of the present notice; empty for none. */
export const shownNotice = (): string => region?.querySelector('span')?.textContent ?? '';

/** Removes a notice whose time is over, unless another has followed. */
export function endNotice(text: string): void {
  if (shownNotice() === text) hide();
}

/** Leaves a notice for the page that this window shows next, once that calls `showLeftNotice()`. */
export function leaveNotice(text: string): void {
  writeStoredText(leftNotice, text, 'sessionStorage');
}

export function showLeftNotice(): void {
  const text = takeStoredText(leftNotice);
  if (text) notice(text, { time: 8000 });
}

const leftNotice = 'notice';

function undoByKey(undo: () => void): void {
  undoing = new AbortController();
  const options = { capture: true, signal: undoing.signal };
  const useKey = (event: KeyboardEvent) => {
    if (['Control', 'Meta', 'Shift', 'Alt'].includes(event.key)) return;
    undoing.abort();
    if (!(event.ctrlKey || event.metaKey) || event.shiftKey || event.key.toLowerCase() !== 'z') return;
    event.preventDefault();
    event.stopImmediatePropagation();
    undo();
  };
  addEventListener('keydown', useKey, options);
  addEventListener('pointerdown', () => undoing.abort(), options);
}

function hide(): void {
  clearTimeout(timer);
  undoing.abort();
  if (!region) return;
  render('', region);
  // An empty strip would count as an open menu.
  if (region.matches(':popover-open')) region.hidePopover();
}

function createRegion(): HTMLElement {
  const element = document.createElement('div');
  element.className = 'qz-notices';
  element.role = 'status';
  element.popover = 'manual';
  // A dialog that opens or closes takes the notice with it.
  for (const type of ['toggle', 'close']) document.addEventListener(type, placeNotice, { capture: true });
  addEventListener('resize', placeNotice);
  return element;
}

/** Places the notice above all else, in the middle of the work, over the tools at its foot and clear of the card with the news. */
export function placeNotice(): void {
  if (!region || !shownNotice()) return;
  const parent = floatingParent();
  if (region.parentElement !== parent) parent.append(region);
  if (!region.matches(':popover-open')) region.showPopover();
  const well = document.querySelector('.qz-well')?.getBoundingClientRect();
  region.style.left = well ? `${well.left + well.width / 2}px` : '50%';
  const inset = innerHeight - getFloatingBottomLimit();
  region.style.setProperty('--qz-notice-inset', inset > 0 ? `${inset}px` : '');
  const card = document.getElementById('qzWhatsNew')?.getBoundingClientRect();
  if (card) stepAside(region, card, well?.right ?? innerWidth);
}

/** Moves the notice beside the card where there is room, else above it. */
function stepAside(element: HTMLElement, card: DOMRect, end: number): void {
  const gap = 8;
  const { left, right, top, bottom, width } = element.getBoundingClientRect();
  if (left >= card.right + gap || right <= card.left - gap || top >= card.bottom || bottom <= card.top) return;
  const beside = card.right + gap;
  if (beside + width + gap <= end) element.style.left = `${beside + width / 2}px`;
  else element.style.setProperty('--qz-notice-inset', `${innerHeight - card.top}px`);
}
