/*
 * Shows a menu of blocks beside the caret while a "/" command is being typed, and carries out the
 * chosen one. The owner calls `follow` after changes of text or selection, which rereads the
 * command from the editor, and passes keys to `press`, whose result tells whether the menu used
 * them. The command itself is never stored: `typed` derives it afresh from the editor's state.
 * Only the current offers, the chosen row and a dismissed position last between calls.
 */
import type { Editor } from '@tiptap/core';
import { html, render } from 'lit';
import { type IconName, icon } from '../../../../common/icons.ts';
import { floatingParent } from '../../../../common/widgets/dialog.ts';
import { blockTypesOf } from './block-types.ts';
import { turnRowsInto } from './rows.ts';

export interface Offer {
  readonly label: string;
  readonly icon: IconName;
  readonly words: string;
  readonly typed?: string;
  run(): void;
}

/** What a kind of text offers besides the types of rows. */
export type MoreOffers = (editor: Editor) => readonly Offer[];

/** What has been typed since the "/", which begins a row or follows a space. */
const command = /(?:^|\s)\/([\p{L}\d ]*)$/u;

/** Offers blocks beside the caret while one types "/" and a part of a name. The text keeps the keys. */
export class SlashMenu {
  /**
   * A manual popover does not close by itself on a click outside; it goes when `follow` or `close`
   * removes it.
   */
  private readonly element = Object.assign(document.createElement('div'), {
    className: 'qz-menu written-offers',
    role: 'listbox',
    ariaLabel: 'Blocks',
    popover: 'manual',
  });
  private offers: readonly Offer[] = [];
  private chosen = 0;
  /** A "/" that the user has dismissed. */
  private dismissed = -1;

  constructor(
    private readonly editor: Editor,
    private readonly more: MoreOffers,
  ) {}

  get isOpen(): boolean {
    return this.offers.length > 0;
  }

  /** After each change of the text or the selection. */
  follow(): void {
    const typed = this.typed;
    // A dismissed "/" is known by its position, so typing on after it does not bring the menu
    // back.
    const found = typed && typed.from !== this.dismissed ? this.find(typed.text) : [];
    // Once no command is being typed the dismissal lapses, and a later "/" at the same place opens
    // the menu again.
    if (!typed) this.dismissed = -1;
    // A list of another length starts at its first row, so `chosen` cannot point past the end.
    if (found.length !== this.offers.length) this.chosen = 0;
    this.offers = found;
    if (!typed || found.length === 0) {
      this.element.remove();
      return;
    }
    this.draw();
    const { element } = this;
    // The element must be drawn, attached and shown before it is measured below, as a detached one
    // has no size.
    if (!element.isConnected) {
      floatingParent().append(element);
      element.showPopover();
    }
    const { left, top, bottom } = this.editor.view.coordsAtPos(typed.from);
    const { offsetHeight, offsetWidth } = element;
    // Below the caret if it fits, otherwise above. With top 680, bottom 700, a menu of 200 and a
    // window of 800, 906 is too far down, so y is 474.
    const y = bottom + 6 + offsetHeight < innerHeight ? bottom + 6 : Math.max(8, top - 6 - offsetHeight);
    Object.assign(element.style, { left: `${Math.min(left, innerWidth - offsetWidth - 8)}px`, top: `${y}px` });
  }

  /** True for a key that it has used. */
  press({ key }: KeyboardEvent): boolean {
    if (!this.isOpen) return false;
    const { offers, chosen } = this;
    const step = { ArrowDown: 1, ArrowUp: -1 }[key];
    if (step) {
      // Adding the length keeps the remainder from going negative: up from row 0 of 5 gives (0 - 1
      // + 5) % 5 = 4.
      this.chosen = (chosen + step + offers.length) % offers.length;
      this.draw();
      this.element.querySelector('[aria-selected="true"]')?.scrollIntoView({ block: 'nearest' });
    } else if (key === 'Enter' || key === 'Tab') this.take(offers[chosen]);
    else if (key === 'Escape') {
      this.dismissed = this.typed?.from ?? -1;
      this.follow();
    } else return false;
    return true;
  }

  close(): void {
    this.offers = [];
    this.element.remove();
  }

  private get typed(): { readonly text: string; readonly from: number } | undefined {
    const { selection } = this.editor.state;
    const { $from, empty } = selection;
    // Commands count only in a focused editor, with a bare caret, in a paragraph; headings and
    // code blocks keep their slashes.
    if (!empty || !this.editor.isFocused || $from.parent.type.name !== 'paragraph') return undefined;
    const [, text] = command.exec($from.parent.textBetween(0, $from.parentOffset, undefined, '\ufffc')) ?? [];
    // The position of the "/" itself. With the caret at 10 after "/he", that is 10 - 2 - 1 = 7.
    return text === undefined ? undefined : { text, from: $from.pos - text.length - 1 };
  }

  private find(text: string): Offer[] {
    const words = text.trim().toLowerCase();
    // A bare "/" matches all offers, but "/ " is taken as ordinary text.
    if (/\s$/.test(text) && !words) return [];
    return this.all.filter(({ label, words: more }) => `${label} ${more}`.toLowerCase().includes(words));
  }

  private take(offer: Offer | undefined): void {
    const { typed, editor } = this;
    if (!offer || !typed) return;
    // The command is deleted before the offer runs, so that `run` reads a state without it.
    editor.view.dispatch(editor.state.tr.delete(typed.from, editor.state.selection.from));
    this.close();
    offer.run();
  }

  private get all(): readonly Offer[] {
    const { editor } = this;
    const rows = blockTypesOf(editor.schema).map((each) => ({
      ...each,
      run: () => turnRowsInto(editor.view, editor.state.selection, each.type),
    }));
    return [...rows, ...this.more(editor)];
  }

  private draw(): void {
    // A row acts on pointerdown, while the editor still has the focus without which `typed` is
    // undefined and `take` does nothing.
    const rows = this.offers.map(
      (offer, index) => html`<div
        class="qz-row"
        role="option"
        aria-selected=${index === this.chosen}
        @pointerdown=${(event: Event) => {
          event.preventDefault();
          this.take(offer);
        }}
      >
        ${icon(offer.icon)}<span class="qz-clip qz-grow">${offer.label}</span><span class="qz-key">${offer.typed ?? ''}</span>
      </div>`,
    );
    render(rows, this.element);
  }
}
