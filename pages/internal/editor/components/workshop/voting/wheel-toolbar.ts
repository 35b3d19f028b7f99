/*
 * Builds the quick settings of the selected wheels and a popover in which the options of the first
 * one are named, sorted, deleted and pasted. The toolbar keeps one menu element and draws the rows
 * into it anew after changes. Each row remembers the number that `wheel.numbers` gave its option
 * and looks up the present index by it when it writes, so the order may shift while somebody
 * types. Enter stores a row through its blur and then goes on to the next, with a new option
 * behind the last.
 */
import { html, render } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import { icon } from '#common/icons.ts';
import { pastedItems } from '#common/utils/pasted-items.ts';
import { edits, type Notation, settled } from '#common/widgets/fields/edit.ts';
import { sortable } from '#common/widgets/lists/sortable.ts';
import { deletedByOthers, keepLostWords } from '#common/widgets/lost-words.ts';
import { openPopover } from '#common/widgets/popover.ts';
import { inlineStyle, toggleButton, toolButton } from '../../base/kind.ts';
import { WidgetToolbar } from '../base/WidgetToolbar.ts';
import type { QZ_SpinningWheel_ID } from './QZ_SpinningWheel_ID.ts';
import { newOption } from './wheel.ts';

const plain: Notation<string> = { toText: String, toValue: String };

export class QZ_SpinningWheel_IDQuickSettings extends WidgetToolbar<QZ_SpinningWheel_ID> {
  private readonly menu = Object.assign(document.createElement('div'), {
    className: 'qz-popover wheel-menu',
    role: 'dialog',
    ariaLabel: 'Options',
  });

  override controls() {
    // An open menu is drawn again along with the toolbar; a closed one is left as it is and filled
    // when it opens.
    if (this.menu.isConnected) this.populateOptionsDropdown();
    const openOptions = ({ currentTarget }: Event) => {
      this.populateOptionsDropdown();
      openPopover(currentTarget as HTMLElement, this.menu);
    };
    return [
      this.accent(),
      toolButton('Options', 'list', openOptions),
      this.toggle('Allow more than one spin', 'allowMultipleSpins', 'repeat'),
      this.toggle('Ended', 'pollEnded', 'flag'),
      toggleButton(
        'Show results',
        { value: this.components[0]?.showsResults, write: (shows) => this.toggleShowResults(shows) },
        'chart-bar',
      ),
      toolButton('Reset spins', 'restore', () => this.resetSpins()),
    ];
  }

  toggleShowResults(showResults: boolean): void {
    this.edit((wheel) => Object.assign(wheel, { showResults }).showScreen(undefined));
  }

  resetSpins(): Promise<void> {
    return this.command({
      question: ['Are you sure you want to reset all spins?', 'Reset'],
      run: (wheel) => wheel.clearVotes(),
      done: 'Spins have been reset',
    });
  }

  /** Goes on in this row, which is a new one behind the last. All of its name is chosen. */
  private writeOption(wheel: QZ_SpinningWheel_ID, index: number): void {
    // An index equal to the count means a new row. It has to be drawn before the query, or there
    // would be no input to focus.
    if (index >= wheel.options.length) wheel.addOption();
    this.populateOptionsDropdown();
    const field = this.menu.querySelectorAll('input')[index];
    field?.focus();
    field?.select();
  }

  /** Lists the options of the first wheel. Each change is stored at once; a row that is emptied goes, unless it is one of the last two. */
  private populateOptionsDropdown(): void {
    const [wheel] = this.components;
    if (!wheel) return;
    // These numbers are also the keys of `repeat`, so lit moves a row together with its option and
    // the input keeps focus and half-typed text.
    const numbers = wheel.numbers.follow(wheel.options);
    const row = (option: string, index: number) => {
      // Others may have put an option above the one that somebody writes in.
      const place = () => wheel.numbers.follow(wheel.options).indexOf(numbers[index] ?? 0);
      const write = (text: string) => {
        // -1 when the option has been deleted meanwhile; the text then goes to the lost words and
        // not over a neighbour.
        const at = place();
        if (at < 0) keepLostWords(deletedByOthers, text);
        else if (text.trim()) wheel.renameOption(at, text.trim());
        else if (wheel.options.length > 2) wheel.removeOption(at);
        wheel.render();
      };
      const property = { value: option, write };
      const press = (event: KeyboardEvent) => {
        if (event.key !== 'Enter') return;
        event.preventDefault();
        event.stopImmediatePropagation();
        const field = event.currentTarget as HTMLInputElement;
        // An untouched new option ends the chain, so repeated Enter doesn't pile up rows.
        if (field.value === newOption) return;
        // Read before the blur, which may remove the row. With 6 options and row 2 emptied, `next`
        // is 3 and 5 options remain: 3 - 6 + 5 = 2, the option that moved up.
        const { length } = wheel.options;
        const next = place() + 1;
        field.blur();
        // One that was emptied has gone.
        this.writeOption(wheel, next - length + wheel.options.length);
      };
      const paste = (event: ClipboardEvent) => {
        const items = pastedItems(event.clipboardData?.getData('text/plain') ?? '');
        // A single item is left to the browser, which pastes it into the text at the caret.
        if (items.length < 2) return;
        event.preventDefault();
        wheel.insertOptions(place(), items);
        this.populateOptionsDropdown();
      };
      return html`<li>
        <button class="qz-tool wheel-grip" aria-label="Reorder option ${index + 1}">${icon('grip-vertical')}</button>
        <i class="wheel-dot" style=${inlineStyle({ background: wheel.getOptionColor(index) })}></i>
        <span class="qz-field"><input aria-label="Option ${index + 1}" .value=${settled(property, plain)} @focus=${edits(property, plain)}
          @keydown=${press} @paste=${paste} /></span>
        ${toolButton(`Delete option ${index + 1}`, 'trash', () => wheel.removeOption(index))}
      </li>`;
    };
    render(
      html`<ul class="qz-scroll" ${sortable((from, to) => this.components[0]?.moveOption(from, to), { handle: '.wheel-grip' })}>${repeat(wheel.options, (_, index) => numbers[index], row)}</ul>
        <footer>
          <button class="qz-btn" @click=${() => this.writeOption(wheel, wheel.options.length)}>${icon('plus')}Add option</button>
          <button class="qz-btn" @click=${() => wheel.generateThemedColors()}>${icon('palette')}Theme colours</button>
        </footer>`,
      this.menu,
    );
  }
}
