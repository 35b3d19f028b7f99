/*
 * Shows prompts to try in a floating box by an icon, with one shared instance so that a new anchor
 * replaces the old. Showing fills the box before measuring and placing it; a single timer delays
 * hiding, so the pointer can travel from the icon to the box.
 */
import { html, render } from 'lit';
import { floatingParent } from '#common/widgets/dialog.ts';

interface Tips {
  readonly name: string;
  readonly tips: readonly string[];
  /** Gives the tips the focus, for a user who has come by the keyboard. */
  readonly takesFocus: boolean;
  readonly pick: (tip: string) => void;
}

interface Box {
  readonly left: number;
  readonly top: number;
}

/** In pixels, and in milliseconds. */
const [inset, margin, delay] = [10, 8, 300];

/** The position of the tips: above the icon, at the left edge of the panel, and always inside the window. */
export function placeOfTips(icon: Box, panel: Pick<Box, 'left'>, size: { width: number; height: number }, windowWidth: number): Box {
  const left = Math.min(panel.left + inset, windowWidth - margin - size.width);
  // The left and upper margins win over the other limits: a box 1200 wide in a window of 1000 gets
  // 8, not -208.
  return { left: Math.max(margin, left), top: Math.max(margin, icon.top - size.height - margin) };
}

/** Prompts to try, beside the pill of an app. One shows at a time. */
class TipsPopup {
  private element: HTMLElement | undefined;
  private anchor: HTMLElement | undefined;
  private timer = 0;

  show(anchor: HTMLElement, { name, tips, takesFocus, pick }: Tips): void {
    clearTimeout(this.timer);
    // The same icon keeps its box, so a click after hovering only fills it again and moves the
    // focus.
    if (this.anchor !== anchor) this.hide();
    const element = this.element ?? this.create(anchor, name);
    const choose = (tip: string) => () => {
      this.hide();
      pick(tip);
    };
    render(
      html`<p class="qz-quiet">Try one of these:</p>
        ${tips.map((tip) => html`<button class="qz-row" @click=${choose(tip)}>${tip}</button>`)}`,
      element,
    );
    // Measured after rendering, as the height decides how far above the icon the box starts.
    const icon = anchor.getBoundingClientRect();
    const panel = anchor.closest('.qz-composer, .qz-popover, .prompt-box-prompt')?.getBoundingClientRect() ?? icon;
    const { left, top } = placeOfTips(icon, panel, element.getBoundingClientRect(), innerWidth);
    Object.assign(element.style, { left: `${left}px`, top: `${top}px` });
    if (takesFocus) element.querySelector('button')?.focus();
  }

  hideSoon(): void {
    clearTimeout(this.timer);
    // Focus is tested when the time is up, not before: moving from one tip to the next also fires
    // focusout, and must not close the box.
    this.timer = window.setTimeout(() => this.element?.contains(document.activeElement) || this.hide(), delay);
  }

  hide(): void {
    clearTimeout(this.timer);
    this.element?.remove();
    this.element = undefined;
    this.anchor = undefined;
  }

  private create(anchor: HTMLElement, name: string): HTMLElement {
    const element = Object.assign(document.createElement('div'), {
      className: 'qz-popover app-tips',
      role: 'dialog',
      ariaLabel: `What to ask ${name}`,
      popover: 'manual',
    });
    element.addEventListener('pointerenter', () => clearTimeout(this.timer));
    element.addEventListener('pointerleave', () => this.hideSoon());
    element.addEventListener('focusout', () => this.hideSoon());
    element.addEventListener('keydown', (event) => {
      // Keys pressed in the tips stay here, so Escape closes them and not what they stand in.
      event.stopPropagation();
      if (event.key !== 'Escape') return;
      event.preventDefault();
      this.hide();
      anchor.focus();
    });
    // Inside the popover that holds the icon, if there is one, so that a click on a tip does not
    // count as a click outside it.
    (anchor.closest('[popover]') ?? floatingParent()).append(element);
    element.showPopover();
    this.element = element;
    this.anchor = anchor;
    return element;
  }
}

export const tipsPopup = new TipsPopup();
