import { QZ_PackManager } from '#common/managers.ts';
import { problemText } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { suitsBoards } from '#contract/store.ts';
import { builtInGroups, offlineCategories, type QZ_CompCategory } from './built-in.ts';
import type { ComponentList } from './ComponentList.ts';
import type { Groups } from './ComponentListState.ts';

/** How many categories the project remembers. */
const mostRecent = 12;

/** The sets of components that the palette can show, and the order in which the project has used them. */
export const categoryOperations = {
  get categories(): readonly QZ_CompCategory[] {
    const offered = this.packs.filter((pack) => !qz_main.IDEAMODE || !pack.tradeloft || suitsBoards(pack));
    return this.hasService ? [...offlineCategories(), ...offered] : offlineCategories();
  },

  /** What comes with the editor; nothing for a category that is fetched. */
  builtInGroups,

  get hasService(): boolean {
    return QZ_UserSession.isSignedIn() && !qz_main.OFFLINE && !qz_main.PUBLIC && !qz_main.RENDER;
  },

  get currentCategoryObj(): QZ_CompCategory | undefined {
    return this.findCategory(this.currentCategory);
  },

  findCategory(id: string): QZ_CompCategory | undefined {
    return this.categories.find((category) => category.id === id);
  },

  /** The last one used first. */
  get recentPacks(): QZ_CompCategory[] {
    const used = [...this.sortPacks].sort(([, one], [, other]) => one - other).map(([id]) => id);
    return [...new Set([...used, 'featured'])].flatMap((id) => (id === this.editor.projectObj?.id ? [] : (this.findCategory(id) ?? [])));
  },

  /** Fetches the project's symbols and its team's packs anew. Rejects when that fails. */
  async loadPacks(): Promise<void> {
    const { projectObj } = this.editor;
    if (!this.hasService || !projectObj) return;
    const request = QZ_PackManager.listPacks(QZ_UserSession.getUser(), qz_main.FILEMODE ? null : { id: projectObj.id });
    this.packsRequest = request;
    const packs = await request;
    if (this.packsRequest === request || this.packs.length === 0) this.packs = packs;
    this.redraw();
  },

  /** Once the project is there: its order of the categories, and its category unless another one was asked for already. */
  openProjectCategory(): void {
    const { projectObj } = this.editor;
    if (!projectObj || this.hasReadProject) return;
    this.hasReadProject = true;
    // The list of packs asks again, and then says what is wrong.
    this.loadPacks().catch(() => {});
    if (qz_main.FILEMODE) return void qz_main.fileController?.loadCategory();
    this.loadSortPacks(projectObj.packOrder ?? '');
    const [first] = this.sortPacks.keys();
    if (!this.previousCategory) void this.addComponents(first ?? (projectObj.category || 'featured'));
  },

  /** Shows the components that the project keeps, or from them the category that was shown before. */
  async openSavedComponents(): Promise<void> {
    const { projectObj } = this.editor;
    if (qz_main.FILEMODE || !projectObj) return;
    this.editor.openNavBarContent('qzNavElementBtn');
    await this.addComponents(this.currentCategory === projectObj.id ? (this.previousCategory ?? 'featured') : projectObj.id);
  },

  /** Shows a category that the user has chosen; the project opens with it the next time. */
  async viewCategory(id: string): Promise<void> {
    this.editor.openNavBarContent('qzNavElementBtn');
    this.openProjectCategory();
    const shown = this.addComponents(id);
    if (id !== this.editor.projectObj?.id) this.rememberCategory(id);
    await shown;
  },

  /** Shows a category, or fetches the shown one anew. One that this window does not have gives way to what comes with the editor. */
  async addComponents(id: string): Promise<void> {
    const ready = builtInGroups(id);
    if (!ready && (!this.hasService || id === 'offline' || id === 'qzofflineallcomps')) return this.addComponents('featured');
    const turn = ++this.turn;
    const isOther = id !== this.currentCategory;
    this.searches.set(this.currentCategory, this.search);
    this.previousCategory = id === this.editor.projectObj?.id ? (this.previousCategory ?? 'featured') : id;
    this.currentCategory = id;
    this.search = this.searches.get(id) ?? '';
    this.problem = '';
    if (isOther || ready) this.showGroups(ready ?? null);
    if (ready) return;
    try {
      await this.loadPacks();
      const category = this.findCategory(id);
      const groups = category && (await this.fetchGroups(category));
      if (turn !== this.turn) return;
      if (!groups) return await this.addComponents('featured');
      for (const [name, [first]] of Object.entries(groups)) if (first?.pack && !(name in (this.groups ?? {}))) this.openGroups.add(name);
      this.showGroups(groups);
    } catch (error) {
      if (turn === this.turn) this.problem = problemText(error);
      this.redraw();
    }
  },

  showGroups(groups: Groups | null): void {
    const names = Object.keys(groups ?? {});
    this.groups = groups;
    if (names[0] && !names.some((name) => this.openGroups.has(name))) this.openGroups.add(names[0]);
    this.redraw();
    // The buttons above the list depend on what it shows.
    this.editor.redraw();
  },

  /** A pack's components stand under its filters, those of a merged pack under the names of their packs. */
  async fetchGroups({ id, isMergeablePack, mergeablePackData = [], filterList = [], includeCommon }: QZ_CompCategory): Promise<Groups> {
    const itemsOf = async (pack: string) => {
      const ready = builtInGroups(pack);
      return ready ? Object.values(ready).flat() : QZ_PackManager.listComponents(QZ_UserSession.getUser(), pack);
    };
    const groups = new Map<string, Groups[string]>();
    const add = (name: string, items: Groups[string]) => items.length > 0 && groups.set(name, [...(groups.get(name) ?? []), ...items]);
    if (isMergeablePack) {
      const parts = mergeablePackData.flatMap((part) => this.findCategory(part.id) ?? []);
      const lists = await Promise.all(parts.map((part) => itemsOf(part.id)));
      for (const [index, { name }] of parts.entries()) add(name, lists[index] ?? []);
    } else {
      const items = await QZ_PackManager.listComponents(QZ_UserSession.getUser(), id);
      for (const { id, name } of filterList)
        add(
          name,
          items.filter(({ filter }) => filter === id),
        );
      add(
        groups.size > 0 ? 'Others' : 'Saved',
        items.filter(({ filter }) => !filterList.some(({ id }) => id === filter)),
      );
    }
    if (includeCommon) for (const [name, items] of Object.entries(builtInGroups('featured') ?? {})) add(name, items);
    return Object.fromEntries(groups);
  },

  /** Follows a change of a pack, here or by a co-editor. */
  async refreshPacks(): Promise<void> {
    if (builtInGroups(this.currentCategory)) await this.loadPacks().catch(() => {});
    else await this.addComponents(this.currentCategory);
  },

  rememberCategory(id: string): void {
    const { projectObj, EDITOR, store } = this.editor;
    const order = [...new Set([id, ...this.recentPacks.map((pack) => pack.id)])].slice(0, mostRecent);
    const before = this.unloadSortPacks();
    this.loadSortPacks(order.map((each, index) => `${each}--||--${index + 1}`).join('--__--'));
    if (!projectObj || !EDITOR || before === this.unloadSortPacks()) return;
    store?.saveCategory(projectObj, id, this.unloadSortPacks()).catch(console.warn);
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
