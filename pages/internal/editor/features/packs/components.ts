/*
 * Builds the menu of one saved component and carries out its edits and deletions, as methods that
 * run with a PackController as `this`. An edit gathers name, category and picture in a form,
 * stores them through QZ_PackManager and then announces the pack. A deletion goes through
 * `change`, so it waits its turn behind other queued changes. A chosen picture is scaled and put
 * on white in the browser before it is sent.
 */
import { QZ_PackManager } from '#common/managers.ts';
import { textField } from '#common/widgets/controls.ts';
import type { MenuItem } from '#common/widgets/menu.ts';
import { confirm } from '#common/widgets/questions.ts';
import { formProperty, listField, openForm } from '#subjects/store/form.ts';
import { PictureChoice } from '#subjects/store/pictures.ts';
import type { QZ_ComponentItem } from '../../components/base/family.ts';
import type { PackController } from './PackController.ts';

export const noComponentName = 'Component name cannot be empty';

/** In pixels: twice what the palette shows of it. */
const thumbnailSide = 320;

/** Manages single saved components. */
export const componentOperations = {
  actionsOf(item: QZ_ComponentItem): MenuItem[] {
    // A pack that is not found, or that the user may not modify, gives an empty menu.
    if (!this.list.findCategory(item.packid ?? '')?.modify) return [];
    return [
      item.packid === this.projectId && { label: 'Edit symbol', icon: 'components', run: () => this.openSymbolEditor(item.n) },
      { label: 'Name and picture', icon: 'pencil', run: () => this.openComponentEditModal(item) },
      { label: 'Delete', icon: 'trash', danger: true, run: () => this.deleteComponentHandler([item]) },
    ];
  },

  async openComponentEditModal(item: QZ_ComponentItem): Promise<void> {
    const { n, l, filter = '', packid = '', thumbnail = '' } = item;
    const values = { n, l, filter };
    const filters = Object.fromEntries(this.list.findCategory(packid)?.filterList?.map(({ id, name }) => [id, name]) ?? []);
    const standIn = this.list.pictureOf({ ...item, thumbnail: '' });
    let picture: PictureChoice | undefined;
    await openForm({
      title: 'Edit component',
      action: 'Save',
      fields(redraw) {
        // `fields` can run again on a redraw. A second PictureChoice would lose the file already
        // picked, so the first is kept.
        picture ??= new PictureChoice('Picture', thumbnail, redraw);
        return [
          textField('Name', formProperty(values, 'l'), { maxLength: 200 }),
          listField('Category', formProperty(values, 'filter', redraw), filter ? 'Remove Category' : 'Select Category', filters),
          picture.draw({ standIn }),
        ];
      },
      refusal: () => !values.l.trim() && noComponentName,
      run: async () => {
        // Three outcomes: a picked file becomes a data URL, a cleared picture an empty string, and
        // an untouched one null.
        const chosen = picture?.file ? await toThumbnail(picture.file) : picture?.isCleared ? '' : null;
        await QZ_PackManager.updateComponentDetails(this.user, values, packid, chosen);
        // Reached only when the update succeeded. A symbol of the project is renamed by its old
        // and new name; an unchanged name skips this.
        if (packid === this.projectId && values.l !== l) await this.renameSymbol(n, l, values.l);
        await this.announce(packid);
      },
    });
  },

  /** Deletes components of one pack, after asking the user. */
  async deleteComponentHandler(items: readonly QZ_ComponentItem[]): Promise<void> {
    // The pack of the first item is used for all of them, so callers must not mix packs.
    const packid = items[0]?.packid ?? '';
    const detail = `Note: This won't affect your ${qz_main.IDEAMODE ? 'projects' : 'wireframes'}.`;
    if (!(await confirm('Do you want to delete the selected component(s) ?', { detail, action: 'Delete', danger: true }))) return;
    for (const { n } of items) this.editor.cachedDBComponents.delete(n);
    // All deletions count as one change: a single rejection makes the whole change report failure.
    await this.change(packid, () =>
      Promise.all(items.map(({ n }) => QZ_PackManager.deleteComponent(this.user, { n }, packid, this.company))),
    );
  },
} satisfies ThisType<PackController>;

/** Makes a thumbnail on white, as the data URL of a PNG. */
async function toThumbnail(file: File): Promise<string> {
  const picture = await createImageBitmap(file);
  // Never enlarges. 1280 by 640 gives 320 / 1280 = 0.25, so 320 by 160; 100 by 50 keeps scale 1.
  const scale = Math.min(1, thumbnailSide / Math.max(picture.width, picture.height));
  // Rounding up keeps a thin side from becoming 0: 2000 by 3 scales by 0.16 to 320 by 0.48, drawn
  // as 320 by 1.
  const [width, height] = [Math.ceil(picture.width * scale), Math.ceil(picture.height * scale)];
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const context = Object.assign(canvas.getContext('2d') as CanvasRenderingContext2D, {
    fillStyle: '#ffffff',
    imageSmoothingQuality: 'high',
  });
  // The white must come before the picture, or it would cover it; it shows through transparent
  // parts.
  context.fillRect(0, 0, width, height);
  context.drawImage(picture, 0, 0, width, height);
  return canvas.toDataURL('image/png');
}
