/*
 * Suggests commands or board items while a prompt is written, and puts the chosen one into the
 * message field. Each drawing derives the menu anew from the field's text and focus, so typing
 * needs no handler here; keys and clicks act on the menu as last drawn. A choice changes the text,
 * closes the menu and, for a board item, remembers the component behind the name or pins it.
 * Remembered items wait until the prompt takes them, and those whose names were deleted from the
 * text are dropped then.
 */
import { html, nothing } from 'lit';
import { ref } from 'lit/directives/ref.js';
import type { AgentCommand, MentionedItem } from '#contract/powerups/code-session/record.ts';
import { matchesSearch } from '#contract/search.ts';
import type { MessageField } from '#subjects/mentions/MessageField.ts';

/**
 * The two forms are told apart by `'item' in row`, so a command's row must not get a field of that
 * name.
 */
type Row = { readonly lead: string; readonly command: AgentCommand } | { readonly text: string; readonly item: MentionedItem };

interface Menu {
  readonly kind: '/' | '@';
  readonly rows: readonly Row[];
  idx: number;
}

interface Showing {
  readonly box: () => MessageField;
  readonly commands: () => readonly AgentCommand[];
  readonly boardItems: () => readonly MentionedItem[];
  /** Names an item in every prompt from now on. */
  readonly pin: (item: MentionedItem) => void;
  readonly redraw: () => void;
}

const mostRows = 40;
/** The text from the last "@" that begins a word, to the end. */
const mention = /(?<=^|\s)@[^@\n]*$/;

/** Offers the commands of the agent after "/", and what stands on the board after "@". */
export class PromptMenu {
  /** Named by "@" in the prompt that is being written. */
  mentions: MentionedItem[] = [];
  private menu: Menu | undefined;
  /** The text at which the menu was closed. */
  private closedAt: string | undefined;
  /**
   * The last reading of the board and its time, on the clock of `performance.now()`.
   */
  private read: { readonly at: number; readonly items: readonly MentionedItem[] } | undefined;

  constructor(private readonly showing: Showing) {}

  drawMenu(): unknown {
    this.follow();
    const { menu } = this;
    if (!menu) return nothing;
    const isOfCommands = menu.kind === '/';
    // Without this, pressing the mouse would take the focus from the field, and a drawing before
    // the click would drop the menu.
    const keepFocus = (event: Event) => event.preventDefault();
    const row = (each: Row, index: number) => {
      const pick = ({ shiftKey }: MouseEvent) => this.pick(index, shiftKey);
      const words =
        'item' in each
          ? html`<span class="qz-clip">${each.text}</span><span class="qz-quiet qz-clip qz-grow">${each.item.type}</span>`
          : html`<span class="qz-clip">${each.lead}</span><span class="qz-quiet qz-clip qz-grow">${each.command.description}</span
              ><small class="qz-quiet">${commandKind(each.command)}</small>`;
      // The ref's function is a new one at each drawing, so lit calls it again and the chosen row
      // is shown even when only `idx` has changed.
      return html`<div class="qz-row" role="option" aria-selected=${index === menu.idx} @click=${pick} ${ref((element) => index === menu.idx && this.show(element))}>${words}</div>`;
    };
    const footer = isOfCommands ? 'Enter to take it' : 'Enter to mention it, Shift+Enter to keep it for every prompt';
    return html`<div class="code-menu is-control" @mousedown=${keepFocus}>
      <small class="qz-quiet">${isOfCommands ? 'Commands' : 'On this board'}</small>
      <div class="qz-scroll" role="listbox" aria-label=${isOfCommands ? 'Commands' : 'On this board'}>${menu.rows.map(row)}</div>
      <small class="qz-quiet">${footer}</small>
    </div>`;
  }

  /** Scrolls the list, and nothing else, as far as needed to show a row. */
  private show(row: Element | undefined): void {
    const list = row?.parentElement;
    // The focus stays in the field, so assistive technology learns of the chosen row from here.
    // Lit passes undefined when the row goes, which clears it.
    this.showing.box().field.ariaActiveDescendantElement = row ?? null;
    if (!(row instanceof HTMLElement) || !list) return;
    requestAnimationFrame(() => {
      const top = row.offsetTop - (row.offsetParent === list ? 0 : list.offsetTop);
      // In a list 200 high at scroll 0, a row at 220 of height 30 gives max(min(0, 220), 50) = 50.
      // A row already in full view changes nothing.
      list.scrollTop = Math.max(Math.min(list.scrollTop, top), top + row.offsetHeight - list.clientHeight);
    });
  }

  /** False for a key that it does not take. */
  press({ key, shiftKey }: KeyboardEvent): boolean {
    const { menu } = this;
    if (!menu) return false;
    const move = (step: number) => {
      // Adding the length keeps the sum from going below zero: from row 0 of 5, a step of -1 gives
      // 4.
      menu.idx = (menu.idx + step + menu.rows.length) % menu.rows.length;
      this.showing.redraw();
    };
    if (key === 'ArrowDown') move(1);
    else if (key === 'ArrowUp') move(-1);
    else if (key === 'Enter' || key === 'Tab') this.pick(menu.idx, shiftKey);
    else if (key === 'Escape') this.close();
    else return false;
    return true;
  }

  pick(index: number, pin = false): void {
    const row = this.menu?.rows[index];
    if (!row) return;
    const box = this.showing.box();
    // A command replaces the whole text. The space after it ends the match in `rowsFor`, so "/rev"
    // becomes "/review " and offers nothing more.
    if (!('item' in row)) box.text = `${row.lead} `;
    else {
      if (pin) this.showing.pin(row.item);
      else if (this.mentions.every(({ cid }) => cid !== row.item.cid)) this.mentions.push(row.item);
      box.text = box.text.replace(mention, () => (pin ? '' : `@${row.text} `));
    }
    this.close();
    box.focus();
    box.field.setSelectionRange(box.text.length, box.text.length);
  }

  /** The mentions whose names still stand in the words. The next prompt begins without any. */
  takeMentions(words: string): MentionedItem[] {
    const named = this.mentions.filter(({ label }) => words.includes(`@${label}`));
    this.mentions = [];
    return named;
  }

  private close(): void {
    this.menu = undefined;
    this.closedAt = this.showing.box().text;
    this.showing.redraw();
  }

  private follow(): void {
    const box = this.showing.box();
    const { text } = box;
    if (text === this.closedAt || !box.element.contains(document.activeElement)) {
      this.menu = undefined;
      return;
    }
    this.closedAt = undefined;
    const found = this.rowsFor(text);
    // A menu of the same kind keeps its row, as far as there are enough: row 7 becomes 2 when
    // three are left. Another kind begins at 0.
    const idx = this.menu?.kind === found?.kind ? Math.min(this.menu?.idx ?? 0, Math.max(0, (found?.rows.length ?? 1) - 1)) : 0;
    // A menu never has zero rows, which the remainder in `press` relies on.
    this.menu = found && found.rows.length > 0 ? { ...found, idx } : undefined;
  }

  private rowsFor(text: string): Omit<Menu, 'idx'> | undefined {
    const includes = (words: string, query: string) => matchesSearch(words, query);
    if (/^\/\S*$/.test(text)) {
      const found = this.showing.commands().filter(({ lead }) => includes(lead, text.slice(1)));
      // Commands that begin with the typed text come first. The sort is stable, so the others keep
      // their order, and the cut to `mostRows` comes only afterwards.
      const first = found.toSorted((one, other) => Number(other.lead.startsWith(text)) - Number(one.lead.startsWith(text)));
      return { kind: '/', rows: first.slice(0, mostRows).map((command) => ({ lead: command.lead, command })) };
    }
    const [query] = mention.exec(text) ?? [];
    if (query === undefined) return undefined;
    const found = this.items().filter(({ label, type }) => includes(`${label} ${type}`, query.slice(1).trim()));
    return { kind: '@', rows: found.slice(0, mostRows).map((item) => ({ text: item.label, item })) };
  }

  /** The board may have changed while somebody writes, and is large. */
  private items(): readonly MentionedItem[] {
    // One reading serves for two seconds, so not every key walks through the board.
    if (!this.read || this.read.at + 2000 < performance.now()) this.read = { at: performance.now(), items: this.showing.boardItems() };
    return this.read.items;
  }
}

/** The origin of an agent's command, as its description says at its end. */
export function commandKind({ builtin, description }: Pick<AgentCommand, 'builtin' | 'description'>): string {
  if (builtin) return 'Built in';
  // "Checks the style (user)" gives "user"; without brackets at the end the origin is empty, and
  // so is the result.
  const [, origin = ''] = /\(([^()]*)\)\s*$/.exec(description) ?? [];
  if (origin === 'user') return 'Personal skill';
  if (origin === 'project') return 'Repo skill';
  return origin.startsWith('plugin') || origin.includes(':') ? 'Plugin' : origin;
}
