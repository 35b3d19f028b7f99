import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { LongList } from '#common/widgets/lists/long-list.ts';
import type { AtelionController } from '../AtelionController.ts';
import { dragItems, placeBeside } from './drag.ts';
import { projectItem } from './project-items.ts';

/** The items of one section, as cards or as rows. */
export class ProjectList {
  private readonly lists;

  constructor(label: string, atelion: AtelionController, lifetime: AbortSignal) {
    const { projectController } = atelion;
    const create = (mode: 'grid' | 'list') => {
      const item = (project: QZ_Project) => projectItem(project, mode, projectController);
      const list = new LongList<QZ_Project>({ label, cards: mode === 'grid', key: ({ id }) => id, item }, lifetime);
      const reorder = (project: QZ_Project, target: QZ_Project, side: 'before' | 'after') => {
        const projects = atelion.selectedAtelion?.projects;
        if (!projects || !projectController.canSort) return undefined;
        return () => void projectController.sortAtelionProjectHandler(placeBeside(projects, project, target, side), project);
      };
      dragItems(list, { reorder }, lifetime);
      return list;
    };
    this.lists = { grid: create('grid'), list: create('list') };
  }

  /** Answers the element to put into the page. */
  show(projects: readonly QZ_Project[], mode: 'grid' | 'list'): HTMLElement {
    const list = this.lists[mode];
    list.items = projects;
    return list.element;
  }

  /** Gives the list its height at once, so that the page can be scrolled. */
  measure(): void {
    for (const list of Object.values(this.lists)) list.redraw();
  }
}
