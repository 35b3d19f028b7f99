/*
 * Shows a menu with its kinds of entries, a notice with an action, and tooltips. Drawing the
 * section also starts the tooltips and, a moment later, opens the menu and the notice, so all can
 * be seen without a click.
 */
import { html, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { type MenuItem, openMenu } from '#common/widgets/menu.ts';
import { notice } from '#common/widgets/notice.ts';
import { startTooltips } from '#common/widgets/tooltip.ts';

export const title = 'Menu, notice, tooltip';

/**
 * The entries cover an icon, a shortcut, a check mark, a submenu, a disabled entry and a dangerous
 * one. The bare string 'line' is an entry too, so code that walks the list must expect more than
 * objects.
 */
const items: MenuItem[] = [
  { label: 'Share', icon: 'user-plus' },
  { label: 'Rename', icon: 'pencil', shortcut: 'F2' },
  { label: 'With comments', checked: true },
  { label: 'Import project file', icon: 'file-import', items: [{ label: 'From this machine' }, { label: 'From a link' }] },
  { label: 'Export', disabled: true },
  'line',
  { label: 'Move to trash', icon: 'trash', danger: true },
];
const head = html`<div class="qz-menu-head">
  <b>Onboarding 2027</b><small>You own this space</small>
  <dl><dt>Created</dt><dd>Dec 22</dd><dt>Members</dt><dd>1</dd></dl>
</div>`;

/**
 * Here the menu is anchored to the button and gets a head. The row that listens for contextmenu
 * hands over the mouse event instead, which carries the pointer's position.
 */
const open = ({ currentTarget }: Event) => openMenu(currentTarget as HTMLElement, items, { head });
const say = () => notice('Moved to Field research', { icon: 'check', action: 'Undo', time: 60_000 });

export const template = (): TemplateResult => {
  // The controller is dropped at once, so this signal never aborts and nothing here ends the
  // tooltips.
  startTooltips(new AbortController().signal);
  // Waits until the caller has had the chance to place the template, because the button must be in
  // the page to be clicked.
  setTimeout(() => {
    document.querySelector<HTMLElement>('#menu-sample')?.click();
    say();
  });
  return html`<section>
      <div class="qz-line"><button class="qz-btn" id="menu-sample" aria-haspopup="menu" @click=${open}>Menu ${icon('chevron-down')}</button></div>
    </section>
    <section>
      <div class="qz-row" tabindex="0" @contextmenu=${(event: MouseEvent) => openMenu(event, items)}>Menu at the pointer</div>
    </section>
    <section>
      <div class="qz-line">
        <button class="qz-btn" @click=${say}>Notice</button><button class="qz-tool" aria-label="Draw">${icon('pencil')}</button>
        <span title="Edited by Mara Olsen">Tooltip</span>
      </div>
    </section>`;
};
