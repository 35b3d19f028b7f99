/*
 * Holds the search text of one board and tells which items match it. Each change to the text is
 * stored and then redraws the power-up, so that its drawing can ask again whether an item is
 * found. The field is looked up in the ground whenever it is needed, so no element is kept between
 * redraws.
 */
import { nothing } from 'lit';
import { focusedElement } from '#common/utils/focus.ts';
import { keyName } from '#common/utils/key-name.ts';
import { searchField } from '#common/widgets/fields/text-fields.ts';
import { matchesSearch } from '#contract/search.ts';
import type { PowerUp } from '../base/PowerUp.ts';

/** What the user searches for within a board. */
export class PlanningSearch {
  private query = '';

  constructor(
    private readonly powerUp: Pick<PowerUp, 'ground' | 'isPicture' | 'redraw'>,
    private readonly label: string,
  ) {}

  get isOn(): boolean {
    return this.query.trim() !== '';
  }

  /** Whether an item with these texts is among those searched for. */
  isFound(...texts: (string | undefined)[]): boolean {
    const query = this.query.trim();
    // Blanks alone count as no query, so every item is found; otherwise one matching text is
    // enough.
    return !query || texts.some((text) => matchesSearch(text, query));
  }

  field(): unknown {
    return this.powerUp.isPicture ? nothing : searchField(this.label, { value: this.query, write: (query) => this.find(query) });
  }

  /** Ctrl+F goes to the field. */
  pressKey(event: KeyboardEvent): void {
    if (keyName(event) !== 'Ctrl+f') return;
    event.preventDefault();
    this.box?.focus();
  }

  /** Whether there was something to end. */
  end(): boolean {
    // Read before the query is emptied below. It is not trimmed here, so blanks alone are still
    // something to end.
    const wasSearching = this.query !== '' || focusedElement() === this.box;
    this.find('');
    if (wasSearching) this.powerUp.ground.focus({ preventScroll: true });
    return wasSearching;
  }

  clear(): void {
    this.find('');
  }

  private find(query: string): void {
    this.query = query;
    this.powerUp.redraw();
  }

  private get box(): HTMLElement | null {
    return this.powerUp.ground.querySelector('[type=search]');
  }
}
