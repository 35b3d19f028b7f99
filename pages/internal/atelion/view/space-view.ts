import { html, nothing } from 'lit';
import { icon } from '../../common/icons.ts';
import { avatars } from '../../common/widgets/avatar.ts';
import { emptyState } from '../../common/widgets/empty-state.ts';
import { openMenu } from '../../common/widgets/menu.ts';
import { busyLine } from '../../common/widgets/progress.ts';
import { newProjectButton, viewModeSwitch } from './controls.ts';
import { counted } from './SpaceSide.ts';
import { spaceCover } from './space-cover.ts';
import { failed, type View, type WorkView } from './WorkView.ts';

/** The open workspace with its items in sections. */
export function spaceView({ main, projects, files }: WorkView): View {
  const { atelionController: atelion } = main;
  const { selectedAtelion: space, atelionViewMode: mode, projectController: controller } = atelion;
  if (!space) return { content: nothing };
  const { opened, title, collaborators } = space;
  if (!opened)
    return failed(
      `“${title}” could not be opened`,
      html`<button class="qz-btn is-main is-large" @click=${() => atelion.openAtelion()}>Try again</button>`,
    );
  const sections = controller.sections;
  const people = (collaborators ?? []).map(({ userid, name }) => ({ id: userid, name: name || userid }));
  const options = atelion.optionsOf(space);
  const openOptions = ({ currentTarget }: Event) => openMenu(currentTarget as HTMLElement, options);
  const isEmpty = space.projects?.length === 0 && !space.lastSearch;

  const head = html`<header class="qz-content-head">
    ${spaceCover(space, 'large')}
    <div class="qz-grow qz-clip">
      <h1 class="qz-title qz-clip">${title}</h1>
      <p class="qz-quiet">${isEmpty ? 'No projects yet' : counted(space.projectsCount, 'project')}</p>
    </div>
    ${people.length > 1 ? avatars(people) : nothing}
    ${options.length > 0 ? html`<button class="qz-tool" aria-label="Options" aria-haspopup="menu" @click=${openOptions}>${icon('dots')}</button>` : nothing}
    ${isEmpty ? nothing : newProjectButton(main)}
  </header>`;
  if (!space.projects) return { content: [head, html`<div class="qz-content-section">${busyLine('Loading projects')}</div>`] };
  if (isEmpty) {
    const text = 'Everyone in this space can open what you put here.';
    return { isEmpty, content: [head, emptyState('Start the first project here', { text, actions: newProjectButton(main, 'is-large') })] };
  }

  const search = ({ currentTarget }: Event) => controller.searchAtelionHandler((currentTarget as HTMLInputElement).value);
  const bar = html`<div class="qz-content-bar">
    <span class="qz-grow"></span>
    <label class="qz-field"
      >${icon('search')}<input placeholder="Search this space" aria-label="Search this space" .value=${space.lastSearch ?? ''} @input=${search}
    /></label>
    ${viewModeSwitch(atelion)}
  </div>`;
  const section = (name: string, content: unknown) => html`<h2 class="qz-heading qz-content-section">${name}</h2>${content}`;
  const shown = sections.map(({ code, label, items }) =>
    items.length > 0 ? section(label, (code === 'files' ? files : projects).show(items, mode)) : nothing,
  );
  const isNothingFound = sections.every(({ items }) => items.length === 0);
  return {
    content: [head, bar, isNothingFound ? html`<p class="qz-quiet qz-content-section">Nothing matches “${space.lastSearch}”.</p>` : shown],
  };
}
