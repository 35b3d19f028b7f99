import { html, nothing } from 'lit';
import { QZ_PackManager } from '#common/managers.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { holdKeysFor } from '#common/utils/keys.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { textField } from '#common/widgets/controls.ts';
import { alert, askText } from '#common/widgets/questions.ts';
import { formProperty, openForm } from '#subjects/store/form.ts';
import { attempt } from '#subjects/workspaces/attempt.ts';
import { boxAround } from '../../model/box-around.ts';
import { isGroup, type Owner } from '../../model/PropertyStore.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import { readCopy, withoutHistory, writeLibrary } from '../../model/saved/copy-document.ts';
import { loadPage } from '../../model/saved/load-page.ts';
import { continueHistory } from '../../model/symbol-history.ts';
import { type Followed, followMaster } from '../../model/symbol-steps.ts';
import { formSymbol } from '../../model/symbols.ts';
import { addActivity } from '../record-activity.ts';
import { noComponentName } from './components.ts';
import type { PackController } from './PackController.ts';

/** The distance from the corner of its page to a symbol that is edited. */
const margin = 100;

/** Saving a selection, and editing a symbol so that its instances follow. */
export const packSymbolOperations = {
  canAddToCurrentPack(): boolean {
    const { modify = false, isMergeablePack } = this.list.currentCategoryObj ?? {};
    return modify && !isMergeablePack;
  },

  /** Keeps the selection in the pack that is shown; where that takes none, it becomes a symbol. */
  async openAddComponentHandler(): Promise<void> {
    const { page, selectedItems } = this.editor;
    if (qz_main.FILEMODE) return display_ActionIndicator('Symbols are not allowed in file mode');
    if (!page || selectedItems.length === 0) return display_ActionIndicator('No components selected in page');
    const items = [...selectedItems];
    const pack = this.canAddToCurrentPack() && this.list.currentCategory !== this.projectId ? this.list.currentCategoryObj : undefined;
    const packid = pack?.id ?? this.projectId;
    const values = { id: guidGenerator(), name: '' };
    const explanation = html`<p class="qz-quiet">It becomes a symbol of this project. Place it as often as you like: when you edit it, all its instances follow.</p>`;
    await openForm({
      title: pack ? `For Pack: ${pack.name}` : 'To Symbols:',
      action: 'Save',
      fields: () => [textField('Name', formProperty(values, 'name'), { maxLength: 200 }), pack ? nothing : explanation],
      refusal: () => !values.name.trim() && noComponentName,
      run: async () => {
        // The service finds uploaded fonts in what is saved of the project.
        await this.editor.saveFirst();
        await QZ_PackManager.saveComponent(this.user, packid, { ...values, data: writeLibrary(items, page) });
        if (!pack && page === this.editor.page) this.makeInstance(items, values, page);
        if (!pack) addActivity('symbol', `new--__--${values.id}`, values.name.trim(), true);
        qz_main.rtc?.compSync('uipackUpdate', packid);
        await this.list.viewCategory(packid);
      },
    });
  },

  /** One undo step makes the items the first instance of the symbol that they were saved as. */
  makeInstance(items: readonly Owner[], { id, name }: { id: string; name: string }, page: QZ_Page): void {
    const [first] = items;
    const isOneGroup = items.length === 1 && first && isGroup(first);
    const group = isOneGroup ? first : page.groupManager.ensureGroup(guidGenerator());
    QZ_ChangeManager.edit([group], () => {
      if (!isOneGroup) group.parent = this.editor.currentGroupEdit ?? '';
      if (!isOneGroup) for (const item of items) page.groupManager.addGroup(group.GROUPID, item);
      formSymbol(group, id, page);
      group.groupname ||= name.trim();
    });
    this.editor.selectItems([group]);
  },

  /** Shows the master of a symbol on a page of its own. */
  async openSymbolEditor(symbolId: string): Promise<void> {
    const { editor, projectId } = this;
    if (qz_main.SUGGESTMODE) return display_ActionIndicator('Symbol cannot be edited in Suggest mode');
    if (qz_main.FILEMODE) return display_ActionIndicator('Symbol cannot be edited in file mode');
    const [master] = await QZ_PackManager.loadSymbols([symbolId], projectId, this.company).catch(() => []);
    if (!master) return display_ActionIndicator('The original symbol could not be loaded. Try again');
    await editor.startEditCompMode(() => this.editSavedComponent('save'));
    const page = editor.editCompPage;
    if (!page || editor.EDITCOMPMODEID) return;
    editor.noteEditedSymbol(symbolId, { packid: projectId, masterclient: this.company });
    const { overrideSize, autoResize, overrideBackground, backgroundColor } = page;
    await loadPage(page, master.data);
    Object.assign(page, { overrideSize, autoResize, overrideBackground, backgroundColor });
    const components = page.childComponents.data;
    const { x, y } = boxAround(components);
    for (const component of components) Object.assign(component, { symbol: '', symbolcid: '' }).moveBy(margin - x, margin - y);
    // The group around all of it would only be in the way.
    const whole = page.groupManager.groups.find((group) => !group.parent && group.components.length === components.length);
    if (whole) page.groupManager.clearGroup(whole.GROUPID);
    await editor.viewPage(page, true);
    await this.list.viewCategory(projectId);
  },

  /** Stores what is being edited, under its own id or as a further symbol, and goes back to the project. */
  async editSavedComponent(option: 'save' | 'new'): Promise<void> {
    const { editor, projectId } = this;
    const { editCompPage: page, EDITCOMPMODEID } = editor;
    if (!page || !EDITCOMPMODEID) return;
    qz_main.drawController?.hideDrawMode();
    editor.putToolsDown();
    if (page.childComponents.data.length === 0) return alert('A symbol needs at least one component');
    const id = option === 'save' ? EDITCOMPMODEID : guidGenerator();
    const typed = option === 'new' ? await askText('Save as new', { label: 'Name', action: 'Save', longest: 200 }) : '';
    if (typed === undefined) return;
    const saving = this.saveMaster(id, writeMaster(page), typed);
    if (!(await attempt('The symbol could not be saved', saving))) return;
    const { data, before } = await saving;
    await editor.closeEditCompMode();
    if (option === 'save') {
      const following = this.followSymbol(id, data);
      if (before) QZ_ChangeManager.addUndo({ undoChange: () => void this.exchangeMaster(id, before, data, following) });
      await following;
      return this.spreadSymbol(id);
    }
    await this.announce(projectId);
    await editor.saveProject();
  },

  /** Keeps the master of a symbol, with what it was until now: so instances keep what they have of their own. */
  async saveMaster(id: string, text: string, newName = ''): Promise<{ data: string; before: string | undefined }> {
    const { projectId } = this;
    const before = newName ? undefined : (await QZ_PackManager.loadSymbols([id], projectId, this.company))[0]?.data;
    const [former, master] = await Promise.all([readCopy(before ?? ''), readCopy(text)]);
    const data = former && master ? continueHistory(text, master, former) : text;
    const known = (await QZ_PackManager.listComponents(this.user, projectId)).find(({ n }) => n === id);
    const name = newName || known?.l || 'Symbol';
    await QZ_PackManager.saveComponent(this.user, projectId, { id, name, data });
    addActivity('symbol', `${newName ? 'new' : 'update'}--__--${id}`, name, true);
    return { data, before };
  },

  /** Renames a symbol, and its instances, too, unless somebody has called them something else. */
  async renameSymbol(id: string, before: string, name: string): Promise<void> {
    const { projectId } = this;
    const [known] = await QZ_PackManager.loadSymbols([id], projectId, this.company);
    const master = await readCopy(known?.data ?? '');
    if (!known || !master) return;
    const data = continueHistory(known.data, master, master, [before, name]);
    await QZ_PackManager.saveComponent(this.user, projectId, { id, name, data });
    await this.followSymbol(id, data);
    await this.spreadSymbol(id);
  },

  /**
   * Undoes a change of a symbol, or does it again, for all its instances. What somebody has made of it since stays. `followed` is how the
   * pages have followed the change.
   */
  async exchangeMaster(id: string, text: string, present: string, followed: Promise<FollowedPages>): Promise<void> {
    const exchange = async () => {
      const [known] = await QZ_PackManager.loadSymbols([id], this.projectId, this.company);
      if (withoutHistory(known?.data ?? '') !== withoutHistory(present)) {
        display_ActionIndicator('This symbol has been changed again since');
        return undefined;
      }
      const { data } = await this.saveMaster(id, text);
      return this.followSymbol(id, data, await followed);
    };
    // The steps before this one are about what comes back with it.
    const following = holdKeysFor(exchange());
    const next = following.then((pages) => pages ?? followed).catch(() => followed);
    QZ_ChangeManager.addUndo({ undoChange: () => void this.exchangeMaster(id, present, text, next) });
    if ((await attempt('The symbol could not be saved', following)) && (await following)) await this.spreadSymbol(id);
  },

  /** The pages here follow the new master of a symbol. So do those in other windows, and all is saved. */
  async spreadSymbol(id: string): Promise<void> {
    const { editor, projectId } = this;
    await this.announce(projectId, id);
    await editor.saveProject();
    // Their saved texts are as they were, so no save asks for their pictures.
    const others = QZ_PagePool.getPages().data.flatMap(({ folder, loaded, eid }) => (folder || loaded ? [] : eid));
    if (others.length > 0) await editor.store?.requestPictures?.(others).catch(reportError);
  },

  /** The master of a symbol has changed: loaded pages follow now, the others when they are loaded. */
  async followSymbol(id: string, data?: string, followed?: FollowedPages): Promise<FollowedPages> {
    const { editor } = this;
    const following = new Map<QZ_Page, Followed>();
    const pages = QZ_PagePool.getPages().data.filter(({ folder }) => !folder);
    if (data) editor.UPDATESYMBOLS_DATA.set(id, data);
    else editor.UPDATESYMBOLS_DATA.delete(id);
    for (const page of pages) {
      page.updatedSymbols = [...new Set([...page.updatedSymbols.split(','), id])].filter(Boolean).join();
      page.appliedSymbols = page.appliedSymbols.filter((applied) => applied !== id);
    }
    const master = (await editor.readMasters([id])).get(id);
    if (!master) return following;
    editor.updateSymbols(() => {
      for (const page of pages.filter(({ loaded }) => loaded)) {
        following.set(page, followMaster(id, master, page, followed?.get(page)));
        page.appliedSymbols = [...page.appliedSymbols, id];
        if (editor.EDITOR && page.groupManager.groups.some(({ symbolid }) => symbolid === id)) page.changed = true;
      }
    });
    editor.resizePage();
    editor.selectItems(editor.selectedItems.filter((item) => isGroup(item) || editor.page?.childComponents.data.includes(item)));
    if (editor.EDITOR) QZ_ChangeManager.CHANGED(true);
    return following;
  },
} satisfies ThisType<PackController>;

type FollowedPages = ReadonlyMap<QZ_Page, Followed>;

/** All that a page holds; each component also says how far it lies from the corner of all. */
function writeMaster(page: QZ_Page): string {
  const components = page.childComponents.data;
  const corner = boxAround(components);
  return writeLibrary([...page.groupManager.groups, ...components], page).replace(
    /<component [^>]*? x="([^"]*)" y="([^"]*)"/g,
    (start, x, y) => `${start} diffx="${x - corner.x}" diffy="${y - corner.y}"`,
  );
}
