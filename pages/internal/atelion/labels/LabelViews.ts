/*
 * Draws the user's own labels as a list at the side and the projects of the selected label in the
 * well. It reads its state from the label controller at each drawing and hands clicks, keys, menu
 * choices and drops back to it. The list of labels is kept between drawings and only gets new
 * items, while the project list is passed in by the caller.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { QZ_Project } from '#common/records/QZ_Project.ts';
import type { QZ_ProjectLabel } from '#common/records/QZ_ProjectLabel.ts';
import { counted, countText } from '#common/utils/amounts.ts';
import { emptyState } from '#common/widgets/empty-state.ts';
import { LongList } from '#common/widgets/lists/long-list.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { busyLine } from '#common/widgets/progress.ts';
import { viewModeSwitch } from '../view/controls.ts';
import { draggedItem, dragItems, placeBeside } from '../view/drag.ts';
import { failed, type WellContent, type WorkView } from '../view/WorkView.ts';
import type { ProjectLabelController } from './ProjectLabelController.ts';

/** The user's labels at the side, and the projects of one in the well. */
export class LabelViews {
  private readonly list: LongList<QZ_ProjectLabel>;

  /**
   * Runs inside the constructor of the label controller, where its atelion is set but its views
   * are not yet, so nothing here may rely on the views.
   */
  constructor(private readonly labels: ProjectLabelController) {
    const { lifetime } = labels.atelion.main;
    this.list = new LongList({ label: 'Labels', key: ({ id }) => id, item: (label) => this.row(label) }, lifetime);
    dragItems(
      this.list,
      {
        // Both callbacks return the action instead of running it. What is dropped changes the
        // order if it is a label, and joins the label if it is a project; anything else gets
        // undefined.
        reorder: (label, target, side) => () => void labels.sortLabels(placeBeside(labels.ownLabels, label, target, side)),
        receive: (dragged, label) => (dragged instanceof QZ_Project ? () => void labels.addProjectToLabel(dragged, label) : undefined),
      },
      lifetime,
    );
  }

  drawSide(): TemplateResult {
    this.list.items = this.labels.ownLabels;
    return html`<div class="qz-group-head is-label dashboard-labels">
        <span class="qz-grow">Labels</span>
        <button class="qz-tool is-small" aria-label="New label" @click=${() => this.labels.addLabel()}>${icon('plus')}</button>
      </div>
      ${this.list.element}`;
  }

  drawProjects({ projects: list }: WorkView): WellContent {
    const { labels } = this;
    const { selectedLabel: label, projects, atelion } = labels;
    // Failure is tested before the label: if the labels did not load either, none is selected, and
    // the busy line would stay for good.
    if (labels.hasFailed) return failed('The projects could not be loaded', () => labels.listLabels());
    if (!label) return { isEmpty: true, content: busyLine('Loading projects') };
    const options = html`<button class="qz-tool" aria-label="Options" aria-haspopup="menu" @click=${this.optionsOf(label)}>${icon('dots')}</button>`;
    const head = html`<header class="qz-content-head">
      <span class="qz-cover is-large">${icon(label.defaultLabel ? 'files' : 'tag')}</span>
      <div class="qz-grow qz-clip">
        <h1 class="qz-title qz-clip">${label.defaultLabel ? 'All projects' : label.name}</h1>
        <p class="qz-quiet">${counted(label.count, 'project')}</p>
      </div>
      ${label.defaultLabel ? nothing : options}${viewModeSwitch(atelion)}
    </header>`;
    // The built-in labels are missing from the side list, so these chips are the way to switch
    // between them.
    const chips = labels.labelCollection.filter(({ defaultLabel }) => defaultLabel).map((each) => this.chip(each));
    const bar = label.defaultLabel
      ? html`<div class="qz-content-bar"><div class="qz-seg" role="group" aria-label="Show">${chips}</div></div>`
      : nothing;
    // Undefined projects are still loading and also pass this test, which leads to the busy line;
    // only an empty array reaches the empty state below.
    if (projects?.length !== 0) {
      const content = projects ? list.show(projects, atelion.atelionViewMode) : busyLine('Loading projects');
      return { content: [head, bar, html`<div class="qz-content-section">${content}</div>`] };
    }
    const text = label.defaultLabel ? undefined : 'Drag a project onto this label, or choose Labels in its menu.';
    return { isEmpty: true, content: [head, bar, emptyState('No projects here', { icon: 'tag', text })] };
  }

  private row(label: QZ_ProjectLabel): TemplateResult {
    const { labels } = this;
    // The same commands as in the row's menu, whose shortcuts name these keys. Deleting still asks
    // first, in the controller.
    const useKey = ({ key }: KeyboardEvent) => {
      if (key === 'F2') void labels.renameLabel(label);
      if (key === 'Delete') void labels.labelRemoveHandler(label);
    };
    return html`<button
      class="qz-row"
      draggable="true"
      aria-current=${label.id === labels.atelion.openLabelId ? 'page' : nothing}
      @click=${() => labels.selectLabel(label.id)}
      @contextmenu=${this.optionsOf(label)}
      @keydown=${useKey}
    >
      ${icon('tag')}<span class="qz-clip">${label.name}</span><span class="qz-count">${countText(label.count)}</span>
    </button>`;
  }

  private chip(label: QZ_ProjectLabel): TemplateResult {
    const { labels } = this;
    // Chips stand for built-in labels, which the controller refuses to fill, so dropping a project
    // here ends in its notice.
    const drop = () => {
      const dragged = draggedItem();
      if (dragged instanceof QZ_Project) void labels.addProjectToLabel(dragged, label);
    };
    // The comparison by identity holds because the chip's label and the selected one come from the
    // same collection. A browser fires drop only where dragover was prevented, which happens here
    // just for projects.
    return html`<button
      aria-pressed=${label === labels.selectedLabel}
      @click=${() => labels.selectLabel(label.id)}
      @dragover=${(event: Event) => draggedItem() instanceof QZ_Project && event.preventDefault()}
      @drop=${drop}
    >
      ${label.name} <span class="qz-quiet">${countText(label.count)}</span>
    </button>`;
  }

  private optionsOf(label: QZ_ProjectLabel): (event: MouseEvent) => void {
    // A right click passes the event itself and a click on the button passes the element, so the
    // menu gets either as its anchor.
    return (event) =>
      openMenu(event.type === 'contextmenu' ? event : (event.currentTarget as HTMLElement), [
        { label: 'Rename', icon: 'pencil', shortcut: 'F2', run: () => void this.labels.renameLabel(label) },
        { label: 'Delete…', icon: 'trash', shortcut: 'Del', danger: true, run: () => void this.labels.labelRemoveHandler(label) },
      ]);
  }
}
