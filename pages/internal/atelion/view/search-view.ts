import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { counted } from '#common/utils/amounts.ts';
import { busyLine } from '#common/widgets/progress.ts';
import { writeHash } from '#contract/address-hash.ts';
import { mostFoundPages } from '#contract/records/ProjectRecord.ts';
import { spaceIcon } from '#subjects/workspaces/space-icon.ts';
import { viewModeSwitch } from './controls.ts';
import { countsText } from './SpaceSide.ts';
import { failed, type WellContent, type WorkView } from './WorkView.ts';

/** The workspaces and the projects that the search for everything has found. */
export function searchView({ main, projects }: WorkView): WellContent {
  const { atelionController: atelion } = main;
  const { globalSearchText: text, globalSearchProjectCollection: found, foundPages, projectController } = atelion;
  if (found && atelion.hasSearchFailed) return failed('The search failed', () => atelion.findProjects(text));
  const foundPagesText = `${foundPages.length < mostFoundPages ? '' : 'the last '}${counted(foundPages.length, 'page')}`;
  const head = html`<header class="qz-content-head">
    <div class="qz-grow qz-clip">
      <h1 class="qz-title qz-clip">“${text}”</h1>
      <p class="qz-quiet" role="status">${found ? `${counted(found.length, 'project')}${foundPages.length > 0 ? ` and ${foundPagesText}` : ''} found` : busyLine('Searching')}</p>
    </div>
    ${viewModeSwitch(atelion)}
  </header>`;
  const spaces = atelion.shownSpaces.map(
    (space) => html`<button class="qz-row is-tall" @click=${() => atelion.openAtelionHandler(space.id)}>
      ${spaceIcon(space)}<span class="qz-clip">${space.title}<small>${countsText(space)}</small></span>
    </button>`,
  );
  const spaceResults = html`<h2 class="qz-heading qz-content-section">Spaces</h2>
    <div class="dashboard-found-spaces">${spaces}</div>
`;
  const pages = foundPages.map(({ eid, name, project }) => {
    const open = () => projectController.openProject(project, writeHash({ page: eid }));
    return html`<button class="qz-row is-tall" @click=${open}>
      ${icon('file')}<span class="qz-clip">${name}<small>${project.title}</small></span>
    </button>`;
  });
  const pageResults = html`<h2 class="qz-heading qz-content-section">Pages</h2>
    <div class="dashboard-found-spaces">${pages}</div>`;
  const hasOthers = spaces.length > 0 || pages.length > 0;
  return {
    content: [
      head,
      spaces.length > 0 ? spaceResults : nothing,
      pages.length > 0 ? pageResults : nothing,
      hasOthers && found?.length ? html`<h2 class="qz-heading qz-content-section">Projects</h2>` : nothing,
      html`<div class="qz-content-section">${projects.show(found ?? [], atelion.atelionViewMode)}</div>`,
    ],
  };
}
