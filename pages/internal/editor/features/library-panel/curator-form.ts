/*
 * Runs the dialog that submits a frame as a template or edits a listed one. The categories, and
 * the template if there is one, are fetched before the form opens; its fields then write into one
 * shared `values` object, which is checked and sent through `staffCall` on submitting. Publishing
 * does not wait for that: it is sent at once and stands even if the form is not saved. Progress
 * and status show through a redraw callback that the form hands over when it draws its fields.
 */
import { html, nothing } from 'lit';
import { problemText } from '#common/problems.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { dropDown, textField } from '#common/widgets/controls.ts';
import { alert } from '#common/widgets/questions.ts';
import type { CuratorCategory, StaffFields, TemplateFrame, TemplateReference, TemplateStatus } from '#contract/frame-templates.ts';
import { slugOf } from '#contract/slug.ts';
import { formProperty, openForm } from '#subjects/store/form.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { ownMedia, shotOf, staffCall } from '../../canvas/project/frame-templates/curating.ts';
import type { TemplatedFrame } from '../../canvas/project/frame-templates/FrameTemplates.ts';

/** Stands in a list for what is not there yet. */
const newEntry = '*new*';
const noPicture = 'The frame picture could not be made. Try again.';

/**
 * The fields write into this. `category` and `group` may hold `newEntry`, and only then do
 * `newCategory` and `newGroup` count.
 */
interface Values {
  name: string;
  category: string;
  newCategory: string;
  group: string;
  newGroup: string;
  tags: string;
}

/**
 * Opens the form in which those who look after the templates submit a frame as a new one, or change the status of a listed one. True when
 * something has changed.
 */
export async function openCuratorForm(
  editor: EditorController,
  comp: TemplatedFrame,
  frame: TemplateFrame,
  t?: TemplateReference,
): Promise<boolean> {
  let status: TemplateStatus | undefined;
  let hasStatusChanged = false;
  let running = '';
  const values: Values = { name: '', category: '', newCategory: '', group: '', newGroup: '', tags: '' };
  let categories: readonly CuratorCategory[];
  try {
    ({ categories } = await staffCall('categories', { frame }));
    // With no categories yet, the form starts at the entry for a new one, so the field for its
    // name shows at once.
    values.category = categories[0]?.id ?? newEntry;
    if (t) {
      const { template } = await staffCall('get', { frame, slug: t.slug });
      ({ status } = template);
      Object.assign(values, { name: template.name, tags: template.tags, category: template.category, group: template.group });
    }
  } catch (error) {
    await alert(problemText(error));
    return false;
  }
  // The group that the template came with, or '' for a new one. It stays on offer even where the
  // chosen category does not list it: groups A and B with a record C give A, B, C.
  const record = values.group;

  const groups = () => {
    const own = categories.find(({ id }) => id === values.category)?.groups ?? [];
    const names = record && !own.includes(record) ? [...own, record] : own;
    return { '': 'No group', ...Object.fromEntries(names.map((name) => [name, name])), [newEntry]: 'New group…' };
  };
  /** The groups of another category are not those of this one. */
  const moveTo = (redraw: () => void) => () => {
    // `in` looks at the keys, and '' and `newEntry` are among them for every category. So only a
    // named group that the new category lacks is reset.
    if (!(values.group in groups())) values.group = '';
    redraw();
  };
  const setStatus = async (redraw: () => void) => {
    if (!t || !status) return;
    const next = status === 'published' ? 'draft' : 'published';
    try {
      await staffCall('status', { frame, slug: t.slug, status: next });
      // Set only after the call has succeeded, so a refused change leaves the button as it was.
      [status, hasStatusChanged] = [next, true];
    } catch (error) {
      await alert(problemText(error));
    }
    redraw();
  };
  // Does nothing until the form first draws its fields and puts its own redraw here.
  let redrawForm = () => {};
  const say = (text: string) => {
    running = text;
    redrawForm();
  };

  const submit = async () => {
    // Throws on a missing field before any preview is made or anything is sent.
    const fields = readForm(frame, values, categories);
    if (t) {
      say('Saving…');
      await staffCall('edit', { ...fields, slug: t.slug });
      return;
    }
    const page = comp.getTemplatePage?.() as StaffFields<'submit'>['page'] | undefined;
    if (!page) throw new Error('This frame is empty.');
    const size = comp.getTemplateSize?.();
    // A width that is missing or not a number falls through to the size of the frame, and to 0 if
    // that has none; the height likewise.
    const all = { ...fields, page, w: Number(page.w) || size?.w || 0, h: Number(page.h) || size?.h || 0 };
    // Frames with media of their own send a picture and perhaps a preview. The others are captured
    // by `shotOf` and send `cropTop` along.
    if (comp.getTemplateMedia) {
      say('Making the preview…');
      // `share` runs as a fraction: 0.426 shows as 43%.
      const media = await ownMedia(comp, (share) => say(`Making the preview… ${Math.round(share * 100)}%`));
      if (!media?.picture || media.error) throw new Error(media?.error || noPicture);
      say('Submitting…');
      await staffCall('submit', { ...all, picture: media.picture, preview: media.preview ?? '' });
      return;
    }
    say('Submitting…');
    const shot = await shotOf(editor, comp);
    if (!shot) throw new Error(noPicture);
    await staffCall('submit', { ...all, shot, cropTop: comp.TITLEBAR ?? 0 });
  };

  const isSaved = await openForm({
    title: t ? 'Edit template' : 'Submit as a template',
    action: t ? 'Save' : 'Submit',
    running: () => running,
    fields(redraw) {
      redrawForm = redraw;
      const list = { ...Object.fromEntries(categories.map(({ id, name }) => [id, name])), [newEntry]: 'New category…' };
      return html`${textField('Name', formProperty(values, 'name'), { maxLength: 120 })}
        <div class="qz-label">Category${dropDown<string>('Category', formProperty(values, 'category', moveTo(redraw)), list)}</div>
        ${values.category === newEntry ? textField('New category', formProperty(values, 'newCategory'), { maxLength: 80 }) : nothing}
        <div class="qz-label">Group${dropDown<string>('Group', formProperty(values, 'group', redraw), groups())}</div>
        ${values.group === newEntry ? textField('New group', formProperty(values, 'newGroup'), { maxLength: 80 }) : nothing}
        ${textField('Tags', formProperty(values, 'tags'), { maxLength: 400 })}`;
    },
    tools: () =>
      status
        ? html`<button class="qz-btn is-large" @click=${() => setStatus(redrawForm)}>${status === 'published' ? 'Unpublish' : 'Publish'}</button>`
        : nothing,
    run: submit,
  });
  if (isSaved) display_ActionIndicator(t ? 'Template saved' : 'Template submitted');
  // A status change has already taken effect, so the caller hears of it even when the form was not
  // saved.
  return isSaved || hasStatusChanged;
}

/** Throws the first thing that is missing. */
function readForm(frame: TemplateFrame, values: Values, categories: readonly CuratorCategory[]): StaffFields<'edit'> {
  const [name, tags, categoryName] = [values.name.trim(), values.tags.trim(), values.newCategory.trim()];
  if (!name) throw new Error('Give the template a name.');
  const isNew = values.category === newEntry;
  // The slug of the typed name serves as the id, so a new name clashes with a listed category when
  // their ids match, however differently the names are written.
  const category = isNew ? slugOf(categoryName) : values.category;
  if (isNew && !category) throw new Error('Name the new category.');
  if (isNew && categories.some(({ id }) => id === category))
    throw new Error(`There is already a category called “${categoryName}”. Pick it from the list.`);
  if (!category) throw new Error('Pick a category.');
  // No group at all is fine; only choosing a new one without naming it is refused.
  const group = values.group === newEntry ? values.newGroup.trim() : values.group;
  if (values.group === newEntry && !group) throw new Error('Name the new group.');
  // The slug is blank here because an edit spreads these fields first and then sets its own.
  return { frame, name, category, group, tags, slug: '', ...(isNew && { categoryName }) };
}
