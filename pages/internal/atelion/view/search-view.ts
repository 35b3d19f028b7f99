import { html } from 'lit';
import { busyLine } from '../../common/widgets/progress.ts';
import { viewModeSwitch } from './controls.ts';
import { counted } from './SpaceSide.ts';
import { failed, type View, type WorkView } from './WorkView.ts';

/** The projects that a search in all workspaces has found; the side lists the workspaces. */
export function searchView({ main, projects }: WorkView): View {
  const { atelionController: atelion } = main;
  const { globalSearchText: text, globalSearchProjectCollection: found } = atelion;
  if (found && atelion.hasSearchFailed) return failed('The search failed', () => atelion.findProjects(text));
  const head = html`<header class="qz-content-head">
    <div class="qz-grow qz-clip">
      <h1 class="qz-title qz-clip">“${text}”</h1>
      <p class="qz-quiet" role="status">${found ? `${counted(found.length, 'project')} found` : busyLine('Searching')}</p>
    </div>
    ${viewModeSwitch(atelion)}
  </header>`;
  return { content: [head, html`<div class="qz-content-section">${projects.show(found ?? [], atelion.atelionViewMode)}</div>`] };
}
