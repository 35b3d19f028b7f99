import { guidGenerator } from '../../../common/utils/ids.ts';
import { display_ActionIndicator } from '../../../common/utils/notices.ts';
import { askText, confirm } from '../../../common/widgets/questions.ts';
import type { QZ_ComponentItem } from '../../components/base/family.ts';
import { writeLibrary } from '../../model/copy-document.ts';
import type { ComponentList } from './ComponentList.ts';
import type { QZ_CompCategory } from './ComponentListState.ts';
import { catalogue } from './catalogue.ts';

/** The sets of components that the palette can show, with those that the project keeps, and their order. */
export const categoryOperations = {
  get categories(): readonly QZ_CompCategory[] {
    const { projectObj, store } = this.editor;
    const builtIn = { id: 'featured', name: 'Lattico essentials' };
    return projectObj && store?.savedComponents && !qz_main.OFFLINE
      ? [builtIn, { id: projectObj.id, name: 'Saved components' }]
      : [builtIn];
  },

  /** Once the project is there: its order of the categories, and its category unless another one was asked for already. */
  openProjectCategory(): void {
    const { projectObj } = this.editor;
    if (!projectObj || this.hasReadProject) return;
    this.hasReadProject = true;
    if (qz_main.FILEMODE) return void qz_main.fileController?.loadCategory();
    this.loadSortPacks(projectObj.packOrder ?? '');
    if (!this.previousCategory) void this.addComponents(projectObj.category || 'featured');
  },

  /** Shows the components that the project keeps, or from them the category that was shown before. */
  async openSavedComponents(): Promise<void> {
    const { projectObj } = this.editor;
    if (qz_main.FILEMODE || !projectObj) return;
    this.editor.openNavBarContent('qzNavElementBtn');
    await this.addComponents(this.currentCategory === projectObj.id ? (this.previousCategory ?? 'featured') : projectObj.id);
  },

  /** Shows a category; one that this window does not have gives way to what comes with the editor. */
  async addComponents(category: string): Promise<void> {
    const isSaved = category !== 'featured' && this.categories.some(({ id }) => id === category);
    const isOther = category !== this.currentCategory;
    this.searches.set(this.currentCategory, this.search);
    this.previousCategory = isSaved ? (this.previousCategory ?? 'featured') : 'featured';
    this.currentCategory = isSaved ? category : 'featured';
    this.search = this.searches.get(this.currentCategory) ?? '';
    this.problem = '';
    if (isOther || !isSaved) this.groups = isSaved ? null : catalogue;
    this.redraw();
    // The buttons above the list depend on what it shows.
    this.editor.redraw();
    if (!isSaved) return;
    try {
      const saved = (await this.editor.store?.savedComponents?.list()) ?? [];
      if (this.currentCategory === category) this.groups = { Saved: saved.map(({ id, name, data }) => ({ n: id, l: name, data })) };
    } catch (error) {
      if (this.currentCategory === category) this.problem = (error as Error).message;
    }
    this.redraw();
  },

  /** Asks for a name, keeps the selection under it and shows it in the palette. */
  async openAddComponentHandler(): Promise<void> {
    const { page, projectObj, selectedItems, store } = this.editor;
    const refusal = !store?.savedComponents
      ? 'Symbols are not allowed in file mode'
      : selectedItems.length === 0 && 'No components selected in page';
    if (refusal) display_ActionIndicator(refusal);
    if (refusal || !page || !projectObj) return;
    const data = writeLibrary(selectedItems, page);
    const name = await askText('Save as component', { label: 'Name', action: 'Save' });
    if (!name) return;
    try {
      await store?.savedComponents?.save({ id: guidGenerator(), name, data });
    } catch {
      display_ActionIndicator('The component could not be saved. Try again');
      return;
    }
    this.editor.openNavBarContent('qzNavElementBtn');
    await this.addComponents(projectObj.id);
  },

  async deleteSavedComponent(item: QZ_ComponentItem): Promise<void> {
    const detail = 'What was placed on pages stays there.';
    if (!(await confirm(`Delete “${item.l}”?`, { action: 'Delete', danger: true, detail }))) return;
    await this.editor.store?.savedComponents
      ?.delete(item)
      .catch(() => display_ActionIndicator('The component could not be deleted. Try again'));
    await this.addComponents(this.currentCategory);
  },

  /** Reads the stored order: "bootstrap3--||--1--__--featured--||--2". */
  loadSortPacks(text: string): void {
    this.sortPacks.clear();
    for (const entry of text.split('--__--')) {
      const [id, order] = entry.split('--||--');
      if (id) this.sortPacks.set(id, Number(order) || 0);
    }
  },

  unloadSortPacks(): string {
    return Array.from(this.sortPacks, (entry) => entry.join('--||--')).join('--__--');
  },
} satisfies ThisType<ComponentList>;
