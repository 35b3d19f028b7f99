/*
 * Carries the operations on whole packs, as methods that run with a PackController as `this`.
 * Forms collect the input and hand it to QZ_PackManager, after which the palette and co-editors
 * are told. Deleting and reordering go through the queue of `change`, which reports failures
 * itself; creating and editing call the manager directly, so that a rejection reaches the form
 * that started them.
 */
import { html, nothing } from 'lit';
import { QZ_PackManager, QZ_WireframeStoreManager } from '#common/managers.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { checkBox, switchBox, textField } from '#common/widgets/controls.ts';
import type { MenuItem } from '#common/widgets/menu.ts';
import { alert, confirm } from '#common/widgets/questions.ts';
import { formProperty, listField, openForm } from '#subjects/store/form.ts';
import { listPacks } from './list-packs.ts';
import { organisePacks } from './organise-packs.ts';
import type { PackController } from './PackController.ts';
import { PackEditor } from './PackEditor.ts';
import type { Category } from './PackListState.ts';

export const noName = 'Pack name cannot be empty';

/** Packs as wholes: choosing, making, changing, merging and deleting one. */
export const packOperations = {
  openPackListing(): Promise<void> {
    return listPacks(this);
  },

  /** The menu of the pack that the palette shows. */
  actions(): MenuItem[] {
    const pack = this.list.currentCategoryObj;
    if (!pack) return [];
    const isSymbols = pack.id === this.projectId;
    // Follows the same test as `openShareUIpackPopup`, so the label matches what the click does:
    // the project's own pack is cloned, others go to the store.
    const sharing = isSymbols ? 'Clone to a team pack' : pack.isShared ? 'Edit store entry' : 'Share in the store';
    const own: MenuItem[] = [
      { label: 'Save selection as component', icon: 'plus', run: () => this.openAddComponentHandler() },
      { label: 'Edit components', icon: 'list', run: () => new PackEditor(this, pack.id).open() },
      { label: sharing, icon: isSymbols ? 'copy' : 'share', run: () => this.openShareUIpackPopup() },
    ];
    // A merged pack gets one entry for its parts in place of the entries for components. For the
    // project's own pack the last three entries are false, so it can be neither edited nor deleted
    // here.
    return [
      ...(pack.isMergeablePack ? [{ label: 'Organise packs', icon: 'list', run: () => organisePacks(this, pack) } as const] : own),
      !isSymbols && 'line',
      !isSymbols && { label: 'Edit pack', icon: 'pencil', run: () => this.openEditPackHandler(pack) },
      !isSymbols && { label: 'Delete pack', icon: 'trash', danger: true, run: () => this.deletePackHandler(pack) },
    ];
  },

  async openNewPackHandler(): Promise<void> {
    if (qz_main.FILEMODE) return alert('Custom pack creation is not allowed in file mode!');
    const values = { name: '' };
    await openForm({
      title: 'New pack',
      action: 'Create',
      fields: () => html`${textField('Name', formProperty(values, 'name'), { maxLength: 200 })}
        <p class="qz-quiet">What you save into a pack is there for your team in all its projects.</p>`,
      refusal: () => !values.name.trim() && noName,
      run: () => this.createPack(values.name),
    });
  },

  // Shared by plain and merged packs. The record is created first, since co-editors are told its
  // id and the palette then switches to it. A rejection skips both.
  async createPack(name: string, merged?: readonly string[]): Promise<void> {
    const pack = this.newPack(name);
    // Without `merged` the spread adds nothing, so the manager gets two arguments and not an
    // explicit undefined.
    await QZ_PackManager.createPack(this.user, pack, ...(merged ? [writeMerged(merged)] : []));
    display_ActionIndicator('Pack created!');
    qz_main.rtc?.compSync('uipackUpdate', pack.id);
    await this.list.viewCategory(pack.id);
  },

  async openEditPackHandler({ id, name, includeCommon = false, linkedSkillId = '' }: Category): Promise<void> {
    // The form writes into this copy, so cancelling leaves the record in the list as it was.
    const values = { id, name, includeCommon, linkedSkillId };
    // Settled before the form opens. When it is undefined the field is hidden, yet the present
    // link is still sent back unchanged with `values`.
    const skills = await this.linkableSkills(linkedSkillId);
    await openForm({
      title: 'Edit pack',
      action: 'Save',
      fields: (redraw) => [
        textField('Name', formProperty(values, 'name'), { maxLength: 200 }),
        switchBox('Include the common components', formProperty(values, 'includeCommon', redraw)),
        skills ? listField('Linked skill', formProperty(values, 'linkedSkillId', redraw), '(None)', skills) : nothing,
      ],
      refusal: () => !values.name.trim() && noName,
      // The announcement follows only a successful update; a failure rejects `run`.
      run: () => QZ_PackManager.updatePack(this.user, values).then(() => this.announce(id)),
    });
  },

  /** Staff link a pack to one of the skills that were used last, by their ids. Nothing for anybody else. */
  async linkableSkills(present: string): Promise<Readonly<Record<string, string>> | undefined> {
    // A failed check counts as not being staff.
    const isStaff = await QZ_WireframeStoreManager.isStoreStaff(this.user).catch(() => false);
    if (!isStaff) return undefined;
    const recent = (await this.editor.use('aiManagerController'))?.recent._recentSkillsResolved ?? [];
    const skills = Object.fromEntries(recent.map(({ id, name }) => [id, name]));
    // Keeps a link that is older than the recent skills selectable. With `a` recent and `b`
    // present, the result offers both.
    return present && !(present in skills) ? { ...skills, [present]: '(Not in recents)' } : skills;
  },

  async deletePackHandler({ id, name, tradeloft }: Category): Promise<void> {
    const [action, detail] = tradeloft
      ? ['Remove', 'Your team can add it from the store again.']
      : ['Delete', 'It is gone for your whole team. What was placed on pages stays there.'];
    if (!(await confirm(`${action} the pack “${name}”?`, { action, detail, danger: true }))) return;
    // `change` tells the user of a failure and announces the pack either way, so its result is not
    // needed here.
    await this.change(id, () => QZ_PackManager.deletePack(this.user, id, this.company));
  },

  /** Asks which packs a new merged pack lists, or an existing one. */
  async mergePackHandler(pack?: Category): Promise<void> {
    if (qz_main.FILEMODE) return alert('Merge pack creation is not allowed in file mode!');
    const values = { name: pack?.name ?? '' };
    // Empty for a new pack. A Set keeps the order of insertion, which becomes the order of the
    // parts: with a and b ticked, adding c gives a, b, c; unticking a and ticking it again gives
    // b, c, a.
    const ticked = new Set(pack?.mergeablePackData?.map(({ id }) => id));
    // Leaves out packs from the store, merged packs, the featured one and the project's own
    // symbols.
    const offered = this.list.categories.filter(
      ({ id, tradeloft, isMergeablePack }) => !tradeloft && !isMergeablePack && id !== 'featured' && id !== this.projectId,
    );
    const tick = ({ id, name }: Category) =>
      checkBox(name, { value: ticked.has(id), write: (isOn) => (isOn ? ticked.add(id) : ticked.delete(id)) });
    await openForm({
      title: pack ? `Packs of ${pack.name}` : 'New merged pack',
      action: 'Merge',
      fields: () => html`${pack ? nothing : textField('Name', formProperty(values, 'name'), { maxLength: 200 })}
        <p class="qz-quiet">A merged pack lists the components of several packs at once.</p>
        <div class="pack-choices">${offered.map(tick)}</div>`,
      // The name is tested first; an existing pack brings its own, as its form has no name field.
      // False lets the form go on.
      refusal: () => (values.name.trim() ? ticked.size === 0 && 'Select the packs to merge' : noName),
      run: () => (pack ? this.saveMergeablePackData(pack.id, [...ticked]) : this.createPack(values.name, [...ticked])),
    });
  },

  // True only when the new parts were stored. `organisePacks` relies on this to decide whether to
  // reset its rows.
  saveMergeablePackData(id: string, merged: readonly string[]): Promise<boolean> {
    return this.change(id, () => QZ_PackManager.updateMergeablePackData(this.user, id, writeMerged(merged), { id: this.projectId }, []));
  },
} satisfies ThisType<PackController>;

/**
 * The ids a and b become the text [{"id":"a"},{"id":"b"}], and their order is kept.
 */
const writeMerged = (ids: readonly string[]) => JSON.stringify(ids.map((id) => ({ id })));
