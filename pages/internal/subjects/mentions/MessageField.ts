import './mentions.css';
import '@infolektuell/noto-color-emoji/index.css';
import { html, nothing, render } from 'lit';
import { icon } from '#common/icons.ts';
import { draftKey } from '#common/kept/drawer.ts';
import { avatarURL } from '#common/records/people.ts';
import { keepWords, readStored } from '#common/utils/storage.ts';
import { avatar } from '#common/widgets/avatar.ts';
import { keepKeysFromCanvas } from '#common/widgets/canvas-focus.ts';
import { type Candidate, decorateMentions, offerFor, veka } from './mentions.ts';

interface Options {
  /** The id of the field. */
  readonly id: string;
  readonly candidates: () => readonly Candidate[];
  /** Enter was pressed; with Shift it begins a line. */
  readonly send: () => unknown;
  readonly changed?: () => unknown;
  readonly escape?: () => unknown;
  /** Handles keys for a menu of another kind: it answers true for a key that it takes. */
  readonly press?: (event: KeyboardEvent) => boolean;
}

/** A field for a message, which grows with it, offers members after "@" and marks those that it mentions. */
export class MessageField {
  readonly element = Object.assign(document.createElement('div'), { className: 'message-box' });
  readonly field = Object.assign(document.createElement('textarea'), { maxLength: 10_000, rows: 1, dir: 'auto' });
  /** Lies behind the field, with the same text in no colour. */
  private readonly marks = Object.assign(document.createElement('div'), { className: 'message-marks', ariaHidden: 'true' });
  /** The key under which the text is stored, so that it outlasts the window. */
  private draftKey = '';
  private offer: { start: number; items: Candidate[]; index: number } | undefined;

  constructor(private readonly options: Options) {
    const { field, marks } = this;
    field.id = options.id;
    field.addEventListener('input', () => this.followText());
    field.addEventListener('keydown', (event) => this.pressKey(event));
    field.addEventListener('scroll', () => marks.scrollTo({ top: field.scrollTop }));
    field.addEventListener('blur', () => this.show(undefined));
    // The caret may have left the mention.
    field.addEventListener('selectionchange', () => this.offer && this.offer.start !== this.findOffer()?.start && this.show(undefined));
    this.show(undefined);
  }

  get text(): string {
    return this.field.value;
  }

  set text(text: string) {
    this.field.value = text;
    this.keep();
    this.show(undefined);
  }

  /** Stores what is written and not sent from now on, so that it comes back with the next window. `name` says where it belongs. */
  keepAs(name: string): void {
    const key = draftKey('qzDraft', name);
    if (key === this.draftKey) return;
    this.draftKey = key;
    // The field keeps its words itself, so the window need not do so.
    this.field.toggleAttribute('data-passing', true);
    this.text ||= readStored<string>(key) ?? '';
  }

  private keep(): void {
    if (this.draftKey) keepWords(this.draftKey, this.text);
  }

  set hint(hint: string) {
    this.field.placeholder = this.field.ariaLabel = hint;
  }

  focus(): void {
    this.field.focus({ preventScroll: true });
  }

  /** Inserts a text in the place of the selection, or from `start` to the caret. */
  insert(text: string, start = this.field.selectionStart): void {
    this.field.setRangeText(text, start, this.field.selectionEnd, 'end');
    this.focus();
    this.followText();
  }

  private findOffer() {
    return offerFor(this.text.slice(0, this.field.selectionEnd), this.options.candidates());
  }

  private followText(): void {
    this.keep();
    const offer = this.findOffer();
    this.show(offer && { ...offer, index: 0 });
    this.options.changed?.();
  }

  private pressKey(event: KeyboardEvent): void {
    keepKeysFromCanvas(event);
    const { offer, options } = this;
    if (options.press?.(event)) {
      event.preventDefault();
      return;
    }
    const move = (step: number) => offer && this.show({ ...offer, index: (offer.index + step + offer.items.length) % offer.items.length });
    const pick = () => this.pickMention(offer?.index ?? 0);
    const actions: Record<string, (() => unknown) | undefined> = offer
      ? { ArrowDown: () => move(1), ArrowUp: () => move(-1), Enter: pick, Tab: pick, Escape: () => this.show(undefined) }
      : { Enter: event.shiftKey ? undefined : options.send, Escape: options.escape };
    const action = actions[event.key];
    if (!action) return;
    event.preventDefault();
    action();
  }

  private pickMention(index: number): void {
    const { start, items = [] } = this.offer ?? {};
    if (items[index]) this.insert(`@${items[index].token} `, start);
  }

  private show(offer: MessageField['offer']): void {
    this.offer = offer;
    const row = ({ email, name, token, online }: Candidate, index: number) =>
      html`<div class="qz-row" role="option" aria-selected=${index === offer?.index} @click=${() => this.pickMention(index)}>
        ${email === veka.email ? icon('sparkles') : avatar({ id: email, name, picture: avatarURL(email, 24) })}<span class="qz-clip">${name}</span>
        <span class="qz-quiet qz-clip qz-grow">@${token}</span>${online ? html`<i class="message-online" role="img" aria-label="Online"></i>` : nothing}
      </div>`;
    const keepFocus = (event: Event) => event.preventDefault();
    const list =
      offer &&
      html`<div class="message-offer qz-scroll" role="listbox" aria-label="Members" @mousedown=${keepFocus}>${offer.items.map(row)}</div>`;
    render([decorateMentions(this.text, this.options.candidates()), '\n'], this.marks);
    render([this.marks, this.field, list], this.element);
    const active = this.element.querySelector('[aria-selected="true"]');
    this.field.ariaActiveDescendantElement = active;
    active?.scrollIntoView({ block: 'nearest' });
  }
}
