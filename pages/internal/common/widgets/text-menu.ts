/*
 * Opens a small menu at the pointer when a text field is right-clicked and nothing else has
 * handled the event. Each open menu has its own `AbortController`, whose signal carries its window
 * listeners, so closing it takes them all away. The commands act on whatever has the focus, which
 * is why the presses in the menu must not move it out of the field.
 */
import { html, render } from 'lit';
import { clipboardReady, pasteInto } from '../utils/clipboard.ts';
import { isTextField, selectionAt, targetOf } from '../utils/focus.ts';
import { ctrl } from '../utils/platform.ts';

/** Cut, copy and paste for every text field that has no menu of its own. Unlike other menus it takes no focus: that would end the editing. */
export function startTextMenu(lifetime: AbortSignal): void {
  const open = (event: MouseEvent) => {
    const field = targetOf(event);
    if (event.defaultPrevented || !isTextField(field)) return;
    event.preventDefault();
    openTextMenu(field, event);
  };
  addEventListener('contextmenu', open, { signal: lifetime });
}

function openTextMenu(field: HTMLElement, { clientX, clientY }: MouseEvent): void {
  const menu = Object.assign(document.createElement('div'), { className: 'qz-menu', role: 'menu', popover: 'manual' });
  const shown = new AbortController();
  const close = () => {
    shown.abort();
    menu.remove();
  };
  const row = (label: string, key: string, isPossible: boolean, run: () => unknown) => {
    const choose = () => {
      // `aria-disabled` only announces the state; the button still gets clicks, so they are
      // stopped here.
      if (!isPossible) return;
      close();
      run();
    };
    return html`<button type="button" class="qz-row" role="menuitem" tabindex="-1" aria-disabled=${!isPossible} @click=${choose}>
      <span class="qz-clip">${label}</span><span class="qz-key">${ctrl(key)}</span>
    </button>`;
  };
  const isWritable = field.matches(':read-write') && !field.closest('[aria-readonly=true]');
  const canCopy = String(selectionAt(field)) !== '' && !field.matches('[type=password]');
  render(
    [
      row('Cut', 'X', canCopy && isWritable, () => document.execCommand('cut')),
      row('Copy', 'C', canCopy, () => document.execCommand('copy')),
      row('Paste', 'V', isWritable, () => paste(field)),
      row('Select all', 'A', true, () => document.execCommand('selectAll')),
    ],
    menu,
  );
  // A modal dialog makes everything outside it inert, so the menu goes into the dialog or popover
  // that holds the field.
  (field.closest('[popover], dialog') ?? document.body).append(menu);
  menu.showPopover();
  // The menu has a size only once it is shown, so this follows `showPopover`. With a window 1000
  // wide and a menu 120 wide, a click at 950 puts the left edge at 880.
  const [left, top] = [Math.min(clientX, innerWidth - menu.offsetWidth), Math.min(clientY, innerHeight - menu.offsetHeight)];
  menu.style.cssText = `position: fixed; position-area: none; inset: ${top}px auto auto ${left}px; margin: 0`;

  const press = (event: Event) => {
    if (!menu.contains(event.target as Node)) return close();
    // The default action of `mousedown` would move the focus and end the editing; the click that
    // chooses a row still comes.
    event.preventDefault();
    event.stopPropagation();
  };
  const useKey = (event: KeyboardEvent) => {
    close();
    // Other keys close the menu too, but go on to the field, while Escape is used up here and does
    // not also close a dialog around it.
    if (event.key !== 'Escape') return;
    event.preventDefault();
    event.stopPropagation();
  };
  const options = { capture: true, signal: shown.signal };
  for (const type of ['pointerdown', 'mousedown']) addEventListener(type, press, options);
  for (const type of ['blur', 'wheel', 'resize', 'contextmenu']) addEventListener(type, close, options);
  addEventListener('keydown', useKey, options);
}

async function paste(field: HTMLElement): Promise<void> {
  const clipboardData = new DataTransfer();
  await clipboardReady();
  clipboardData.setData('text/plain', await navigator.clipboard.readText());
  pasteInto(field, clipboardData);
}
