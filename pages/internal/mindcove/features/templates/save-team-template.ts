/*
 * Saves part of a board as a template of the team. The items are written out and measured first,
 * then a form asks for a name and a category, and only its `run` draws the picture and sends
 * everything to the service. The form's answer is returned, so that the caller knows whether to
 * list the team's templates anew.
 */
import { html } from 'lit';
import { icon } from '#common/icons.ts';
import { counted } from '#common/utils/amounts.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { dropDown, textField } from '#common/widgets/controls.ts';
import { boardCategories } from '#contract/store.ts';
import { drawSheetPicture, prepareDrawing } from '#editor/canvas/sheets/draw-sheet.ts';
import { boxAround, outerBox } from '#editor/model/box-around.ts';
import { writeLibrary } from '#editor/model/saved/copy-document.ts';
import { formProperty, openForm } from '#subjects/store/form.ts';
import type { BoardController } from '../../canvas/BoardController.ts';
import { teamCall } from './team-call.ts';

/** The greatest width of a template's picture, in pixels. */
const widest = 1280;

/** Asks for a name, and keeps the selection, or else the open page, for the team. False when nothing was saved. */
export async function saveTeamTemplate(editor: BoardController): Promise<boolean> {
  const { page, projectObj, selectedItems } = editor;
  if (!page || !projectObj) return false;
  const isSelection = selectedItems.length > 0;
  // Selected items are taken together with their contents. Without a selection, the groups of the
  // page and its own components are taken.
  const items = isSelection ? editor.withContents(selectedItems) : [...page.groupManager.groups, ...page.childComponents.data];
  const components = page.groupManager.componentsOf(items);
  if (components.length === 0) {
    display_ActionIndicator('This page has no components');
    return false;
  }
  // The content is written before the form opens, so the template holds the board as it was then,
  // and the picture is drawn from the same data.
  const data = writeLibrary(items, page);
  const { x, y, width, height } = boxAround(components.map(outerBox));
  // The margin is a thirtieth of the longer side, on every side: a box of 3000 × 1500 gets 100,
  // which makes an area of 3200 × 1700.
  const margin = Math.max(width, height) / 30;
  const area = { x: x - margin, y: y - margin, width: width + 2 * margin, height: height + 2 * margin };
  // The form's fields write into this object, and `refusal` and `run` read it afterwards. It
  // starts with the project's title and the first category.
  const values = { name: projectObj.title ?? '', category: Object.keys(boardCategories)[0] as string };
  const what = isSelection ? 'Your selection' : 'The whole board';
  prepareDrawing(editor);
  const isSaved = await openForm({
    title: 'Save as team template',
    action: 'Save',
    fields: (redraw) => html`<p class="qz-line">
        ${icon(isSelection ? 'crop' : 'template')}<b>${what}</b><span class="qz-quiet">${counted(components.length, 'item')}</span>
      </p>
      <div @focusin=${({ target }: Event) => (target as HTMLInputElement).select()}>
        ${textField('Name', formProperty(values, 'name'), { id: 'qzTplSaveName', maxLength: 200 })}
      </div>
      <div class="qz-label">Category${dropDown<string>('Category', formProperty(values, 'category', redraw), boardCategories)}</div>
      <p class="qz-quiet">Only your team sees it. Its pictures and files are saved with it.</p>`,
    // Gives `false` when the name will do, or else the text of the refusal. A name of spaces alone
    // counts as empty.
    refusal: () => !values.name.trim() && 'Template name cannot be empty',
    async run() {
      // The service finds uploaded fonts in what is saved of the project.
      await editor.saveFirst();
      // Only shrinks, and never enlarges: an area of 3200 × 1700 is drawn at 1280 / 3200 = 0.4,
      // while one of 800 × 600 keeps its size. The longer side counts, so a tall board is limited
      // too.
      const scale = Math.min(1, widest / Math.max(area.width, area.height));
      const { bytes } = await drawSheetPicture(editor, { layers: [data], area, background: '#F9FAFA', isTemplate: true }, scale);
      await teamCall('save', { ...values, project: projectObj.id, data, picture: bytes.toBase64() });
    },
  });
  if (isSaved) display_ActionIndicator('Saved to team templates');
  return isSaved;
}
