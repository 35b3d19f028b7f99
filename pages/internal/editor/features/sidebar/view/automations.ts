/*
 * Draws the foldable group of automations above the boards, unless a search is on or the feature
 * is off. Its head and its rows both lead to `openAutomations`, the rows with an id. `sidebarView`
 * repeats the conditions for showing the rows to count them, so the two have to change together.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { rows } from '#common/templates.ts';
import type { QZ_WorkspaceSidebarController as Sidebar } from '../QZ_WorkspaceSidebarController.ts';
import { note, rowButton } from './group.ts';

/** The head opens the view of all of them. */
export function automationsGroup(sidebar: Sidebar): TemplateResult | typeof nothing {
  const { state, query, shownAutomation } = sidebar;
  const { automations } = state;
  if (query || !sidebar.editor.hasFeature('qz_automationsHost')) return nothing;
  const expanded = Boolean(state.expanded.automations);
  // The empty id stands for the head. With automation `a7` shown, its row is marked while the
  // group is unfolded, and the head while it is folded.
  const isCurrent = (id: string) => shownAutomation === id || (id === '' && shownAutomation !== null && !expanded);
  const row = ({ id, name }: { readonly id: string; readonly name: string }) =>
    html`<div class="qz-row qzWSItem" aria-current=${isCurrent(id) ? 'page' : nothing}>
      ${icon('bolt')}<button class="qzWSItemTitle" @click=${() => sidebar.openAutomations({ id })}><span class="qz-clip">${name}</span></button>
    </div>`;
  // A missing list is still loading; an empty one has been loaded and has nothing in it.
  const list = automations?.length ? rows(automations, row) : note(automations ? 'No automations yet' : 'Loading…');
  return html`<section class="qzWSGroup is-automations">
    <div class="qz-row qzWSGroupRow" aria-current=${isCurrent('') ? 'page' : nothing}>
      <button class="qzWSGroupTitle" @click=${() => sidebar.openAutomations()}>${icon('bolt')}<span class="qz-clip">Automations</span></button>
      ${rowButton(expanded ? 'Fold the automations' : 'List the automations', expanded ? 'chevron-down' : 'chevron-right', () => sidebar.setExpanded('automations', !expanded))}
      ${automations?.length ? html`<span class="qz-count">${automations.length}</span>` : nothing}
    </div>
    ${expanded ? list : nothing}
  </section>`;
}
