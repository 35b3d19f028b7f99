import { plainLetters } from '#contract/search.ts';
import './search.css';
import { html, nothing, render } from 'lit';
import { icon } from '#common/icons.ts';
import { offersAI } from '#common/utils/ai.ts';
import { closePopover, openPopover, popoverElement } from '#common/widgets/popover.ts';
import { kindTitleOf, layerIcon } from '#editor/components/base/layers.ts';
import { ThreadPin } from '#editor/components/pins/ThreadPin.ts';
import { phrasesOf } from '#editor/generating/about.ts';
import { uprightBox } from '#editor/model/box-around.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import type { BoardController } from '../../canvas/BoardController.ts';

interface Found {
  readonly component: QZ_Component;
  /** What stands around the words that were sought. */
  readonly words: string;
}

/** What a component says, as it is stored. */
interface Said {
  readonly stored: readonly unknown[];
  readonly phrases: readonly { readonly said: string; readonly plain: string }[];
}

/** How many are listed, and how much of each: in all, and before what was sought. */
const [mostRows, mostLetters, lettersBefore] = [50, 60, 16];

/** The least scale at which somebody reads what was found. */
const readable = 0.5;

/** The words of a board are found while one types, and Enter goes from one place to the next. */
export class BoardSearch {
  private readonly element = popoverElement('Search this board', 'board-find');
  private words = '';
  private found: readonly Found[] = [];
  /** Which of them the view has gone to. */
  private at = -1;
  /** A table of thousands of rows is read once, and not for each letter. */
  private read = new WeakMap<QZ_Component, Said>();
  /** A large page shows before all of it can be searched. */
  private isComing = false;

  constructor(readonly editor: BoardController) {}

  toggle(): void {
    const button = document.getElementById('qzSearchBtn');
    if (!button) return;
    this.editor.stopEditingText();
    this.read = new WeakMap();
    this.seek(this.words);
    openPopover(button, this.element);
    this.element.querySelector('input')?.select();
  }

  private seek(words: string): void {
    this.words = words;
    this.at = -1;
    const sought = plainLetters(words.trim());
    const shown = this.editor.page?.childComponents.data.filter(({ isShown }) => isShown) ?? [];
    this.found = sought ? inReadingOrder(shown.flatMap((component) => findIn(component, this.saidBy(component), sought))) : [];
    if (!this.isComing) void this.awaitPage();
    this.draw();
  }

  private saidBy(component: QZ_Component): Said['phrases'] {
    const stored = Object.values(component.e2xml.settings.properties);
    const known = this.read.get(component);
    const isSame = known?.stored.length === stored.length && known.stored.every((value, index) => value === stored[index]);
    if (isSame && !(component instanceof ThreadPin)) return known.phrases;
    const phrases = component instanceof ThreadPin ? component.entries.map(({ message }) => message ?? '') : phrasesOf(component);
    const said = phrases.map((phrase) => phrase.replace(/\s+/g, ' ')).map((said) => ({ said, plain: plainLetters(said) }));
    this.read.set(component, { stored, phrases: said });
    return said;
  }

  private async awaitPage(): Promise<void> {
    const { page } = this.editor;
    if (!page || page.loaded) return;
    this.isComing = true;
    // The canvas says why a page cannot come.
    await this.editor.loadPage(page).catch(() => {});
    this.isComing = false;
    if (page.loaded) this.seek(this.words);
    else this.draw();
  }

  private draw(): void {
    const { found, words } = this;
    const row = ({ component, words }: Found, index: number) =>
      html`<button class="qz-row" aria-current=${index === this.at} title=${kindTitleOf(component)} @click=${() => this.goTo(index)}>
        ${icon(layerIcon(component))}<span class="qz-clip">${words}</span>
      </button>`;
    const none = this.isComing ? 'The board is still loading.' : 'Nothing on this board says that.';
    const count = found.length === 0 ? none : `${found.length} found. Enter goes to the next.`;
    const ask = html`<button class="qz-row" @click=${() => this.ask()}>${icon('sparkles')}<span class="qz-clip">Ask Veka about “${words.trim()}”</span></button>`;
    const canAsk = words.trim() && offersAI() && this.editor.hasFeature('hvoController') && this.editor.EDITOR;
    render(
      html`<label class="qz-field"
          >${icon('search')}<input
            type="search"
            data-passing
            aria-label="Search this board"
            placeholder="Search this board"
            autofocus
            .value=${words}
            @input=${({ currentTarget }: Event) => this.seek((currentTarget as HTMLInputElement).value)}
            @keydown=${(event: KeyboardEvent) => this.press(event)}
        /></label>
        ${words.trim() ? html`<p class="qz-quiet" role="status">${count}</p>` : nothing}
        <div class="board-found">${found.slice(0, mostRows).map(row)}</div>
        ${canAsk ? ask : nothing}`,
      this.element,
    );
  }

  private press(event: KeyboardEvent): void {
    if (event.key !== 'Enter') return;
    event.preventDefault();
    const { at, found } = this;
    const next = event.shiftKey ? (at <= 0 ? found.length : at) - 1 : (at + 1) % found.length;
    if (found.length > 0) this.goTo(next);
  }

  private goTo(index: number): void {
    const { editor } = this;
    const component = this.found[index]?.component;
    this.at = index;
    this.draw();
    this.element.querySelector('[aria-current="true"]')?.scrollIntoView({ block: 'nearest' });
    if (!component?.onPage) return;
    if (editor.isEditing) editor.selectItems([component]);
    if (editor.SCALE >= readable) {
      editor.flyToComp(component);
      return;
    }
    editor.zoomTo(readable);
    editor.flyToBox(uprightBox(component), 'instant');
  }

  private ask(): void {
    const words = this.words.trim();
    const button = document.getElementById('qzSearchBtn');
    if (button) closePopover(button);
    void this.editor.use('hvoController').then((assistant) => assistant?.openAndSendMessage(`Search this board: ${words}`));
  }
}

const inReadingOrder = (found: readonly Found[]) =>
  found.toSorted(({ component: one }, { component: other }) => Math.round((one.y - other.y) / 50) || one.x - other.x);

function findIn(component: QZ_Component, phrases: Said['phrases'], sought: string): Found[] {
  const { said } = phrases.find(({ plain }) => plain.includes(sought)) ?? {};
  if (said === undefined) return [];
  const place = placeOf(sought, said);
  // Begins with a whole word, unless that is as long as an address.
  const word = said.lastIndexOf(' ', Math.max(0, place - lettersBefore)) + 1;
  const start = place - word > 2 * lettersBefore ? place - lettersBefore : word;
  return [{ component, words: `${start > 0 ? '…' : ''}${said.slice(start, start + mostLetters)}` }];
}

/** Where the words begin that were found; a letter may be two without its accent. */
function placeOf(sought: string, text: string): number {
  let left = plainLetters(text).indexOf(sought);
  let place = 0;
  for (const letter of text) {
    if (left <= 0) break;
    left -= plainLetters(letter).length;
    place += letter.length;
  }
  return place;
}

declare global {
  interface QZ_Main {
    boardSearch?: BoardSearch;
  }
}
