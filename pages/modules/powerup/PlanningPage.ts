import { html, nothing } from 'lit';
import type { Protocol } from '../../../contract/powerups/frame.ts';
import { keyName } from '../../internal/common/utils/key-name.ts';
import { searchField } from '../../internal/common/widgets/fields/text-fields.ts';
import { isCursorInTextInput } from './forward-keys.ts';
import { PowerUpPage } from './PowerUpPage.ts';
import { type Writing, writeInPlace } from './write-in-place.ts';

/** A page whose document has settings, with titles that are written in place, and a search. */
export abstract class PlanningPage<P extends Protocol, Document extends { settings: object }> extends PowerUpPage<P, Document> {
  /** What is searched for. */
  query = '';
  /** The text that the user writes now, by a name that its place knows. */
  private writing = '';

  override connect(signal: AbortSignal = new AbortController().signal): void {
    super.connect(signal);
    const find = (event: KeyboardEvent) => {
      if (keyName(event) !== 'Ctrl+f') return;
      event.preventDefault();
      if (!isCursorInTextInput()) this.searchBox?.focus();
    };
    addEventListener('keydown', find, { signal });
  }

  override escape(): boolean {
    const wasSearching = this.query !== '' || document.activeElement === this.searchBox;
    this.searchFor('');
    this.searchBox?.blur();
    return wasSearching;
  }

  searchFor(query: string): void {
    this.query = query;
    this.redraw();
  }

  /** Whether an item with these texts is among those searched for. */
  isFound(...texts: (string | undefined)[]): boolean {
    const query = this.query.toLowerCase();
    return !query || texts.some((text) => text?.toLowerCase().includes(query));
  }

  /** A picture has none. */
  search(label: string): unknown {
    return this.host.renderMode ? nothing : searchField(label, { value: this.query, write: (query) => this.searchFor(query) });
  }

  startWriting(name: string): void {
    this.writing = name;
    this.redraw();
  }

  /** The field, while the text of this name is written. */
  field(name: string, writing: Omit<Writing, 'end'>): unknown {
    if (this.writing !== name || this.readonly) return undefined;
    return writeInPlace({ ...writing, end: () => this.writing === name && this.startWriting('') });
  }

  /** A text that Enter, and one click or two, turn into a field. */
  title(name: string, writing: Omit<Writing, 'end'>, shown: string, clicks: 1 | 2 = 1): unknown {
    const start = (event: KeyboardEvent | MouseEvent) => {
      if (this.readonly || (event instanceof KeyboardEvent ? event.key !== 'Enter' : clicks === 2 && event.detail < 2)) return;
      event.preventDefault();
      this.startWriting(name);
    };
    const text = html`<h2 class="powerup-title qz-clip" tabindex=${this.readonly ? nothing : 0} @click=${start} @keydown=${start}>${shown}</h2>`;
    return this.field(name, writing) ?? text;
  }

  /** The title of the whole, which a double click changes. */
  protected boardTitle(label: string, whenEmpty: string): unknown {
    const text = String(Reflect.get(this.document.settings, 'boardTitle') || whenEmpty);
    const write = (boardTitle: string) => this.change(({ settings }) => Object.assign(settings, { boardTitle }));
    return this.title('board', { label, text, whenEmpty, write }, text, 2);
  }

  protected set(fields: Partial<Document['settings']>): void {
    this.change(({ settings }) => Object.assign(settings, fields));
  }

  /** Setting it anew would have every element styled again. */
  protected setTheme(theme: string): void {
    const { dataset } = document.documentElement;
    if (dataset.theme !== theme) dataset.theme = theme;
  }

  private get searchBox(): HTMLElement | null {
    return document.querySelector('header [type=search]');
  }
}
