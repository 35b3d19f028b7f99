import { html, nothing, type TemplateResult } from 'lit';
import { type IconName, icon } from '#common/icons.ts';
import type { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import { counted } from '#common/utils/amounts.ts';
import { avatars } from '#common/widgets/avatar.ts';
import { emptyState } from '#common/widgets/empty-state.ts';
import { choice } from '#common/widgets/fields/choices.ts';
import { searchField } from '#common/widgets/fields/text-fields.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { busyLine } from '#common/widgets/progress.ts';
import { mayShare, openSharing } from '#subjects/sharing/open.ts';
import { spaceIcon } from '#subjects/workspaces/space-icon.ts';
import type { AtelionController } from '../AtelionController.ts';
import { countProjectTypes, type SpaceSection } from '../sections.ts';
import type { SideBarName } from '../side-bars/SideBars.ts';
import { addFilesButton } from './adding-files.ts';
import { firstStepButtons, newProjectButton, viewModeSwitch } from './controls.ts';
import { failed, type WellContent, type WorkView } from './WorkView.ts';

/** The open workspace with its items in sections. */
export function spaceView({ main, projects, files, isScrolled }: WorkView): WellContent {
  const { atelionController: atelion } = main;
  const { selectedAtelion: space, atelionViewMode, projectController: controller, labelController } = atelion;
  if (!space) return { content: nothing };
  if (!space.opened) return failed(`“${space.title}” could not be opened`, () => atelion.openAtelion());
  if (!space.projects)
    return { content: [head(atelion, space), html`<div class="qz-content-section">${busyLine('Loading projects')}</div>`] };
  if (isEmpty(atelion, space)) {
    const whoSees = space.id === 'default' ? 'Only you' : 'Everyone in this space';
    const text = `${whoSees} can open what you put here.`;
    const actions = atelion.allowEditing() ? firstStepButtons(main) : undefined;
    return { isEmpty: true, content: [head(atelion, space), emptyState('Start the first project here', { text, actions })] };
  }

  const sections = controller.sections.filter(({ items }) => items.length > 0);
  const search = { value: space.lastSearch ?? '', write: (text: string) => controller.searchAtelionHandler(text) };
  const swap = html`<button class="qz-tool is-small" aria-label="Show this section first" @click=${() => atelion.saveSectionSorting()}>
    ${icon('arrow-up')}
  </button>`;
  const section = ({ code, label, items }: SpaceSection, index: number) =>
    html`<div class="qz-line qz-content-section">
        <h2 class="qz-heading">${label}</h2>
        ${index > 0 && atelion.allowEditing() ? swap : nothing}
      </div>
      ${(code === 'files' ? files : projects).show(items, atelionViewMode)}`;
  const chips = Object.fromEntries(labelController.listLabels().map(({ id, name }) => [id, name]));
  const chosen = { value: labelController.selectedLabel.id, write: (id: string) => labelController.selectLabelUI(id) };
  const bar = html`<div class="qz-content-bar">
    ${choice<string>('Show', chosen, chips)}<span class="qz-grow"></span>${searchField('Search this space', search)}${viewModeSwitch(atelion)}
  </div>`;
  const sought = space.lastSearch || labelController.selectedLabel.name;
  const nothingFound = html`<p class="qz-quiet qz-content-section" role="status">Nothing matches “${sought}”.</p>`;
  const create = () => main.dashboardController.projectController.openCompCategoryHandler();
  const add = html`<div class="dashboard-add"><button class="qz-btn is-main" @click=${create}>${icon('plus')}Add</button></div>`;
  return {
    content: [
      head(atelion, space, isScrolled && atelion.allowEditing() ? add : nothing),
      bar,
      sections.length > 0 ? sections.map(section) : nothingFound,
    ],
  };
}

const isEmpty = ({ labelController }: AtelionController, { projects = [], lastSearch }: QZ_Atelion) =>
  projects.length === 0 && !lastSearch && labelController.selectedLabel.id === 'all';

function head(atelion: AtelionController, space: QZ_Atelion, floating: unknown = nothing): TemplateResult {
  const { id, title, collaborators, projects = [], projectsCount } = space;
  const people = (collaborators ?? []).map(({ userid, name }) => ({ id: userid, name: name || userid }));
  const options = atelion.optionsOf(space);
  const openOptions = ({ currentTarget }: Event) => openMenu(currentTarget as HTMLElement, options);
  const optionsButton = html`<button class="qz-tool" aria-label="Options" aria-haspopup="menu" @click=${openOptions}>${icon('dots')}</button>`;
  const sideBarButton = (name: SideBarName, picture: IconName) =>
    html`<button class="qz-tool" aria-label=${name} aria-pressed=${atelion.sideBar === name} @click=${() => atelion.toggleSideBar(name)}>
      ${icon(picture)}
    </button>`;
  const share = html`<button class="qz-btn" @click=${() => openSharing({ space })}>
    ${space.share ? icon('world') : nothing}${mayShare(space) ? 'Share' : 'Members'}
  </button>`;
  const { drawings, files } = countProjectTypes(projects);
  const counts = [counted(id === 'default' ? projectsCount : drawings, 'project'), files > 0 && counted(files, 'design file')];
  const hasNone = isEmpty(atelion, space);
  const iconButton = html`<button class="dashboard-icon" aria-label="Change icon" data-tooltip @click=${() => atelion.openIconDialog(space)}>
    ${spaceIcon(space, 'large')}
  </button>`;
  return html`${floating}${atelion.coverController.draw(space)}<header class="qz-content-head">
    ${atelion.mayRename(space) ? iconButton : spaceIcon(space, 'large')}
    <div class="qz-grow qz-clip">
      <h1 class="qz-title qz-clip">${title}</h1>
      <p class="qz-quiet">${hasNone ? 'No projects yet' : counts.filter(Boolean).join(', ')}</p>
    </div>
    ${people.length > 1 ? avatars(people) : nothing}${sideBarButton('Activity', 'activity')}
    ${space.builtIn ? nothing : sideBarButton('Analytics', 'chart-bar')}${options.length > 0 ? optionsButton : nothing}
    ${space.builtIn ? nothing : share}${atelion.allowEditing() ? addFilesButton(space) : nothing}
    ${hasNone || !atelion.allowEditing() ? nothing : newProjectButton(atelion.main)}
  </header>`;
}
