/*
 * Takes components beyond their project, with methods that run with a PackController as `this`.
 * The project's symbols are cloned into a new team pack, while any other pack gets an entry in the
 * store, which can later be changed or removed. Sharing runs in a fixed sequence: the pack is
 * updated, the entry is sent, and the pictures follow, because two of them need the id that the
 * entry returns. Co-editors and the palette are told afterwards.
 */
import { html, nothing } from 'lit';
import { QZ_PackManager, QZ_WireframeStoreManager } from '#common/managers.ts';
import { problemText } from '#common/problems.ts';
import { switchBox, textArea, textField } from '#common/widgets/controls.ts';
import { alert, confirm } from '#common/widgets/questions.ts';
import { packModes, suitsBoards } from '#contract/store.ts';
import { formProperty, openForm, typeField } from '#subjects/store/form.ts';
import { PictureChoice } from '#subjects/store/pictures.ts';
import { attempt } from '#subjects/workspaces/attempt.ts';
import type { PackController } from './PackController.ts';
import type { Category } from './PackListState.ts';
import { noName } from './packs.ts';

/** Components leave their project: symbols as a pack of the team, a pack into the store. */
export const sharingOperations = {
  async openShareUIpackPopup(): Promise<void> {
    // Works on the pack that the palette shows at this moment, and does nothing when there is
    // none.
    const pack = this.list.currentCategoryObj;
    if (pack) await (pack.id === this.projectId ? this.cloneUIPackHandler(pack) : this.updateSharePackModal(pack));
  },

  async cloneUIPackHandler({ id }: Category): Promise<void> {
    const values = { name: '' };
    const isCloned = await openForm({
      title: 'Clone to a team pack',
      action: 'Clone',
      fields: () => html`${textField('Name', formProperty(values, 'name'), { maxLength: 200 })}
        <p class="qz-quiet">The pack gets copies of this project’s symbols.</p>`,
      // An empty component list is reported before a missing name, since no name could make the
      // clone useful.
      refusal: () => (this.list.compArray.length === 0 ? 'There are no saved components to clone' : !values.name.trim() && noName),
      run: async () => {
        // Made at each submission, so a second attempt after a failure carries a new id.
        const pack = this.newPack(values.name);
        await QZ_PackManager.cloneUIPack(this.user, { id }, pack);
        qz_main.rtc?.compSync('uipackUpdate', pack.id);
        await this.list.viewCategory(pack.id);
      },
    });
    // Shown after the form has closed, and not when it was left without cloning.
    if (isCloned) await alert('Pack cloned. Now this UI Pack is available across all projects for all team members');
  },

  /** Offers a pack in the store, or changes its entry there. Only the pictures that were chosen are sent. */
  async updateSharePackModal(pack: Category): Promise<void> {
    const { id, name, linkedSkillId = '' } = pack;
    // On failure the value is whatever `alert` resolves to, and the next check takes undefined as
    // that case. A pack without an entry must therefore come as another empty value, such as null,
    // for the sharing form to open.
    const entry = await QZ_WireframeStoreManager.getPackEntry(this.user, id).catch((error) =>
      alert('Error occurred.', { detail: problemText(error) }),
    );
    if (entry === undefined) return;
    const values = { name: entry?.name ?? name, type: entry?.type ?? '', description: entry?.description ?? '' };
    const options = { includeCommon: pack.includeCommon ?? false };
    const modes = { isForBoards: suitsBoards(entry ?? {}) };
    // The pictures are created before the form exists. They call this variable through an arrow
    // function, so they reach the real redraw once `fields` has put it here.
    let redrawForm = () => {};
    const choice = (label: string, shown = '') => new PictureChoice(label, shown, () => redrawForm());
    const [icon, thumbnail, preview] = [
      choice('Icon', pack.icon),
      choice('Thumbnail', entry?.thumbnailURL),
      choice('Preview', entry?.imageURL),
    ];
    // An entry that is not approved counts as waiting; no entry at all means the pack was not
    // offered yet.
    const state = entry?.approved
      ? 'This pack is in the store.'
      : entry
        ? 'This pack waits for its review.'
        : 'Others see it after a review.';
    const isShared = await openForm({
      title: entry ? 'Edit store entry' : 'Share in the store',
      action: entry ? 'Update' : 'Share',
      width: 520,
      fields(redraw) {
        redrawForm = redraw;
        return html`${textField('Name', formProperty(values, 'name'), { maxLength: 200 })}${typeField(formProperty(values, 'type', redraw))}
          ${textArea('Description', formProperty(values, 'description'), { maxLength: 2000 })}
          <div class="store-pictures">${icon.draw()}${thumbnail.draw()}${preview.draw({ canClear: false })}</div>
          ${switchBox('Include the common components', formProperty(options, 'includeCommon', redraw))}
          ${switchBox('Offer it on boards too', formProperty(modes, 'isForBoards', redraw))}
          <p class="qz-quiet">${state}</p>`;
      },
      // Removal is offered only for an existing entry. The form's own `close` is passed on, so
      // that the handler decides when it closes.
      tools: (close) =>
        entry
          ? html`<button class="qz-btn is-large" @click=${() => this.deleteUIpackHandler(id, close)}>Remove from store</button>`
          : nothing,
      // Name first, then type; false when both are there.
      refusal: () => (values.name.trim() ? !values.type && 'Select the type of the pack' : noName),
      run: async () => {
        // Sends the pack's present name, as the name typed in the form belongs to the store entry.
        // The linked skill is passed along unchanged.
        await QZ_PackManager.updatePack(this.user, { id, name, linkedSkillId, ...options });
        const storeId = await QZ_WireframeStoreManager.shareUIPack(this.user, id, { ...values, modeType: packModes(modes.isForBoards) });
        // The icon is kept under the id of the pack, the other two under that of the store entry,
        // so the entry has to be sent first.
        const uploads = [icon.store(id, 'icon'), thumbnail.store(storeId, 'thumbnail'), preview.store(storeId, 'preview')];
        // Pack and entry are already changed at this point, so they are announced even if an
        // upload fails. The failure still rejects `run` after that.
        await Promise.all(uploads).finally(() => this.announce(id));
      },
    });
    if (!isShared) return;
    await alert(
      entry
        ? 'UI Pack has been updated'
        : 'UI Pack has been submitted to Tradeloft for review. After approval it will display in the store',
    );
  },

  async deleteUIpackHandler(id: string, closeForm: () => void): Promise<void> {
    const detail = `Note: This won't delete this custom pack but will remove from Tradeloft.\n\nOnly pack creator or license admin can perform this operation.`;
    if (!(await confirm('Do you want to remove this UI Pack from store ? ', { detail, action: 'Remove', danger: true }))) return;
    // Closed only after the user has agreed, so declining returns to the form with its input
    // intact.
    closeForm();
    // Unlike `change`, this announces only a removal that succeeded.
    if (await attempt('Error occurred.', QZ_WireframeStoreManager.deleteTemplateStore(this.user, id))) await this.announce(id);
  },
} satisfies ThisType<PackController>;
