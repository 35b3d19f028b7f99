import type { Editor } from '@tiptap/core';
import { html } from 'lit';
import { type IconName, icon } from '#common/icons.ts';
import { OfferList } from '#common/widgets/OfferList.ts';
import { matchesSearch } from '#contract/search.ts';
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
  private readonly list = new OfferList<Offer>(
    'Blocks',
    ({ icon: name, label, typed }) =>
      html`${icon(name)}<span class="qz-clip qz-grow">${label}</span><span class="qz-key">${typed ?? ''}</span>`,
    (offer) => this.take(offer),
  );
  /** A "/" that the user has dismissed. */
  private dismissed = -1;

  constructor(
    private readonly editor: Editor,
    private readonly more: MoreOffers,
  ) {}

  get isOpen(): boolean {
    return this.list.isOpen;
  }

  /** Follows each change of the text or the selection. */
  follow(): void {
    const { typed, list, editor } = this;
    if (!typed) this.dismissed = -1;
    if (typed && typed.from !== this.dismissed) list.show(this.find(typed.text), editor.view.coordsAtPos(typed.from));
    else list.close();
  }

  /** True for a key that it has used. */
  press(event: KeyboardEvent): boolean {
    const isUsed = this.list.press(event);
    if (isUsed && event.key === 'Escape') this.dismissed = this.typed?.from ?? -1;
    return isUsed;
  }

  close(): void {
    this.list.close();
  }

  private get typed(): { readonly text: string; readonly from: number } | undefined {
    const { selection } = this.editor.state;
    const { $from, empty } = selection;
    if (!empty || !this.editor.isFocused || $from.parent.type.name !== 'paragraph') return undefined;
    const [, text] = command.exec($from.parent.textBetween(0, $from.parentOffset, undefined, '\ufffc')) ?? [];
    return text === undefined ? undefined : { text, from: $from.pos - text.length - 1 };
  }

  private find(text: string): Offer[] {
    const words = text.trim();
    if (/\s$/.test(text) && !words) return [];
    return this.all.filter(({ label, words: more }) => matchesSearch(`${label} ${more}`, words));
  }

  private take(offer: Offer): void {
    const { typed, editor } = this;
    if (!typed) return;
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
}
