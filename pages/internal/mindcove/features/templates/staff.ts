/*
 * Lets staff change a store template's title, group and featured picture, or take it out of the
 * store. A form collects the changes in `values` and in a picture choice, and sends them when it
 * is saved; removal has a button of its own, with a question first. Either way the caller learns
 * whether to load the listing again.
 */
import { html } from 'lit';
import { QZ_WireframeStoreManager } from '#common/managers.ts';
import { problemText } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { QZ_StoreTemplate } from '#common/records/stored-components.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { dropDown, textField } from '#common/widgets/controls.ts';
import { confirm } from '#common/widgets/questions.ts';
import { boardCategories } from '#contract/store.ts';
import { formProperty, openForm } from '#subjects/store/form.ts';
import { PictureChoice, uploadStorePicture } from '#subjects/store/pictures.ts';
import { attempt } from '#subjects/workspaces/attempt.ts';

const failure = 'Could not update the template';

/** The form in which the store's staff rename, regroup or unlist a template. True when the store may have changed. */
export async function editAsStaff(item: QZ_StoreTemplate): Promise<boolean> {
  // The group is the first of the types that are joined by commas: “Kanban, Agile” gives “kanban”.
  const current = item.type.split(',')[0]?.trim().toLowerCase() ?? '';
  // A group that the catalogue does not have is added under its own name, so that the menu can
  // show it and saving does not move the template elsewhere.
  const groups = { ...boardCategories, ...(current && !(current in boardCategories) && { [current]: current }) };
  const values = { name: item.name, group: current || (Object.keys(groups)[0] as string) };
  // The whole item is sent with the changes laid over it, so fields that the form does not show
  // keep their values.
  const update = (changes: Partial<QZ_StoreTemplate>) =>
    QZ_WireframeStoreManager.updateTemplate(QZ_UserSession.getUser(), { ...item, ...changes });
  let picture: PictureChoice | undefined;
  let isUnlisted = false;

  const unlist = async (close: () => void) => {
    if (!(await confirm('Delete this design template?', { action: 'Delete', danger: true }))) return;
    // Removal only withdraws the approval. The form closes when that has succeeded; otherwise it
    // stays open.
    isUnlisted = await attempt(failure, update({ approved: false }));
    if (isUnlisted) close();
  };
  const isSaved = await openForm({
    title: 'Edit template',
    action: 'Save',
    fields(redraw) {
      // Made at the first drawing, since it needs `redraw`, and kept after that: a new one at each
      // redraw would lose the chosen file.
      picture ??= new PictureChoice('Featured picture', item.featuredURL, redraw);
      return html`${textField('Title', formProperty(values, 'name'), { maxLength: 200 })}
        <div class="qz-label">Group${dropDown<string>('Group', formProperty(values, 'group', redraw), groups)}</div>
        ${picture.draw({ canClear: false })}`;
    },
    tools: (close) => html`<button class="qz-btn is-large is-plain" @click=${() => unlist(close)}>Remove from store</button>`,
    refusal: () => !values.name.trim() && 'Title cannot be empty',
    // The picture, if a new one was chosen, and the fields are sent at the same time. The first
    // failure rejects the save, with its reason put after the general message.
    run: () =>
      Promise.all([
        picture?.file && uploadStorePicture(item.id, 'featured', picture.file, { template: 'true' }),
        update({ name: values.name.trim(), type: regrouped(item.type, values.group) }),
      ]).catch((error) => Promise.reject(new Error(`${failure}. ${problemText(error)}`))),
  });
  if (isSaved) display_ActionIndicator('Template updated');
  // `isUnlisted` is needed besides, because the removal happens outside the form's own save.
  return isSaved || isUnlisted;
}

/** The group takes the place of the first type; the others keep their order. */
export function regrouped(types: string, group: string): string {
  // Empty parts are dropped first, then the old group. With “kanban, agile, scrum” and the group
  // “agile”, the set removes the repeated name and “agile,scrum” is left.
  const [, ...others] = types.split(',').flatMap((type) => type.trim() || []);
  return [...new Set([group, ...others])].join();
}
