/*
 * Loads a short list of public personas and shows them as buttons that hand the chosen one to a
 * callback. The section shows a loading line while it waits and hides itself when there is nothing
 * to show.
 */
import { html, render } from 'lit';
import { busyLine } from '#common/widgets/progress.ts';
import type { PersonaRow } from '#contract/personas.ts';
import { listPersonas } from '#subjects/personas/dashboard-shelves.ts';
import { personaAvatar } from '#subjects/personas/persona-avatar.ts';

const mostShown = 8;

/** The personas that are picked most. Without any there is no such section. */
export class TopBuilders {
  readonly element = Object.assign(document.createElement('section'), { className: 'start-ai-builders', hidden: true });
  private buildersLoaded = false;

  constructor(private readonly pick: (persona: PersonaRow) => unknown) {}

  /** Once a page; what has failed is asked for again. */
  async loadTopBuilders(): Promise<void> {
    if (this.buildersLoaded) return;
    // Set before the wait, so opening the layer again while the list loads does not ask twice.
    this.buildersLoaded = true;
    this.element.hidden = false;
    this.show(busyLine('Loading'));
    const rows = await listPersonas('public', 'all', mostShown).catch(() => undefined);
    // A failure gives undefined and clears the flag, so the next call asks again. An empty list
    // counts as loaded and is not asked for again.
    this.buildersLoaded = rows !== undefined;
    // Hides the section both after a failure and for an empty list.
    this.element.hidden = !rows?.length;
    if (rows) this.renderBuilderRow(rows);
  }

  renderBuilderRow(rows: readonly PersonaRow[]): void {
    const card = (persona: PersonaRow) => {
      const { id, name, description, iconUrl } = persona;
      return html`<button class="qz-entry" data-id=${id} title=${description} @click=${() => this.pick(persona)}>
        ${personaAvatar({ characterName: name, profileImageUrl: '', titleIcon: iconUrl }, 28)}<b class="qz-clip">${name}</b><small>${description}</small>
      </button>`;
    };
    this.show(html`<div>${rows.map(card)}</div>`);
  }

  private show(content: unknown): void {
    render(html`<h2 class="qz-heading">Or work with somebody</h2>${content}`, this.element);
  }
}
