import { html, nothing } from 'lit';
import { avatar, type Person } from '#common/widgets/avatar.ts';
import { toolButton } from '#common/widgets/controls.ts';
import type { CursorController } from './CursorController.ts';

/** A notice that names a person and offers one action, or two. */
export interface PersonNotice {
  readonly image?: string;
  readonly name?: string;
  /** The person whose picture shows, when the text does not begin with their name. */
  readonly person?: Person;
  readonly text: string;
  readonly action: string;
  run(): unknown;
  /** A second action, in the place of the button that dismisses. */
  readonly secondary?: { readonly action: string; run?(): unknown };
  /** The notice stays until it is used or hidden. */
  readonly isSticky?: boolean;
  /** The notice also goes when the user moves on. */
  readonly isQuiet?: boolean;
}

const chipTime = 8000;
/** A wheel that was still turning when the chip came does not take it away. */
const leastTime = 1500;

export const chipOperations = {
  showChip(chip: PersonNotice): void {
    this.hideChip();
    this.shownChip = chip;
    if (chip.isSticky) return;
    this.chipArmedAt = performance.now();
    this.chipTimer = window.setTimeout(() => this.hideChip(), chipTime);
  },

  hideChip(): void {
    clearTimeout(this.chipTimer);
    this.shownChip = null;
    this.editor.redraw();
  },

  userPanned(): void {
    if (this.shownChip?.isQuiet && !this.shownChip.isSticky && performance.now() - this.chipArmedAt > leastTime) this.hideChip();
  },

  chip(): unknown {
    if (!this.shownChip) return nothing;
    const { image, name, person, text, action, run, secondary, isSticky, isQuiet } = this.shownChip;
    const choose = (deed?: () => unknown) => (event: Event) => {
      event.stopPropagation();
      this.hideChip();
      deed?.();
    };
    return html`<div id="qzPresenceChip" class="qz-float cursor-chip" data-sticky=${isSticky ? '1' : ''} data-quiet=${isQuiet ? '1' : ''} @click=${choose(run)}>
      ${image ? avatar({ id: name ?? '', name: name ?? '', ...person, picture: image }) : nothing}
      <span role="status">${name ? html`<b>${name}</b> ` : nothing}${text}</span>
      <button class="qz-btn ${isQuiet ? '' : 'is-main'}">${action}</button>
      ${secondary ? html`<button class="qz-btn" @click=${choose(secondary.run)}>${secondary.action}</button>` : toolButton('Dismiss', 'x', choose())}
    </div>`;
  },
} satisfies ThisType<CursorController>;
