/*
 * Carries settings between a prompt box and the skills that users share. One way, a skill picked
 * in the dialog is checked value by value against the defaults of the box and written to it in one
 * call. The other way, a form collects name, category and icon, and the settings of the box are
 * stored with them as JSON. Both ways go by the same list of property names, so a setting missing
 * from it is neither applied nor submitted.
 */
import { html } from 'lit';
import { QZ_WireframeStoreManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { dropDown, switchBox, textArea, textField } from '#common/widgets/controls.ts';
import { anything, type SkillSettings, skillCategories } from '#contract/skills.ts';
import { loadOutputTypes } from '#subjects/skills/skill.ts';
import { uploadSkillIcon } from '#subjects/skills/skill-icon.ts';
import { formProperty, openForm } from '#subjects/store/form.ts';
import type { QZ_AIPromptBox_ID } from './QZ_AIPromptBox_ID.ts';
import { titleIconField } from './title-icon.ts';

/** What a skill and a prompt box have in common. */
const shared = [
  'text',
  'systemPrompt',
  'outputType',
  'placeholderText',
  'showModelSelect',
  'titleIcon',
  'modelType',
  'imageModelType',
  'audioModelType',
  'videoModelType',
  'threeDModelType',
] as const;

/**
 * An empty output type is written out as the value for anything, so a stored skill names its type
 * explicitly.
 */
export const settingsOf = (box: QZ_AIPromptBox_ID): SkillSettings =>
  Object.fromEntries(shared.map((name) => [name, name === 'outputType' ? box[name] || anything : box[name]]));

/** Lets the user pick a skill whose settings the box then has, as one undo step. A brand kit goes with what is asked here from then on. */
export async function browse(box: QZ_AIPromptBox_ID): Promise<void> {
  const kits = await box.editor?.use('brandKitController');
  // Brand kits are offered for the box's own output type if it is a known one, otherwise for all
  // types.
  const tab = kits?.tabFor(kits.promptOf(box, (types) => (box.outputType in types ? [box.outputType] : Object.keys(types))));
  // Noted before the dialog opens, because a kit applied there shows only as a difference
  // afterwards.
  const before = kits?.applied.get(box.eid);
  const skill = await (await box.editor?.use('aiManagerController'))?.openSkillsForIntake(tab);
  box.render();
  // A user who has applied a brand kit goes on with their prompt.
  if (kits?.applied.get(box.eid) !== before) box.focusField();
  // The dialog may be closed without a choice, and while it was open the box may have left the
  // page or become locked.
  if (!skill || !box.onPage || !box.canEdit) return;
  // The name comes last so that it replaces any text among the stored settings.
  const given: Readonly<Record<string, unknown>> = { ...skill.settings, text: skill.name };
  // A value counts only if its type matches that of the default; a number where the default is a
  // string gives the default. A setting the skill lacks is likewise reset, so nothing of the box's
  // former setup mixes in.
  const values = shared.map((name) => [name, typeof given[name] === typeof box.defaults[name] ? given[name] : box.defaults[name]]);
  box.set(Object.fromEntries(values));
  display_ActionIndicator(`Skill applied: ${skill.name}`);
}

/** Makes a skill of the box, under a name and an icon that may be others than its own. */
export async function submit(box: QZ_AIPromptBox_ID): Promise<void> {
  const host = (await box.editor?.use('aiManagerController'))?.host;
  if (!host) return;
  const category = (await loadOutputTypes())[box.outputType]?.category ?? 'general';
  // The fields of the form write straight into this object, and the refusal and the saving read
  // from it.
  const values = { name: box.text, description: '', category, tags: '', isOffered: false };
  // The address to store, the temporary address to show, and the file still to be uploaded. The
  // box itself keeps its icon whatever is chosen here.
  let [titleIcon, preview, file]: [string, string, File?] = [box.titleIcon, ''];
  const isDone = await openForm({
    title: 'Submit as a skill',
    action: 'Submit',
    running: () => 'Submitting...',
    width: 520,
    refusal: () => !values.name.trim() && 'Skill name is required',
    fields(redraw) {
      const take = (address: string, chosen?: File) => {
        // An object URL holds its file in memory until released, so the former one goes before
        // another takes its place.
        URL.revokeObjectURL(preview);
        [titleIcon, file, preview] = [address, chosen, chosen ? URL.createObjectURL(chosen) : ''];
        redraw();
      };
      return html`<div class="skills-form">
        <div class="qz-line">${titleIconField(box, preview || titleIcon, host, take)}${textField('Name', formProperty(values, 'name'), { maxLength: 200 })}</div>
        ${textArea('Description', formProperty(values, 'description'), { rows: 2, maxLength: 300, placeholder: 'What one gets, in a few words' })}
        <div class="qz-label">Category${dropDown('Category', formProperty(values, 'category', redraw), skillCategories)}</div>
        ${textField('Tags', formProperty(values, 'tags'), { maxLength: 200 })}
        ${switchBox('Offer it to everybody, once it was reviewed', formProperty(values, 'isOffered', redraw))}
      </div>`;
    },
    async run() {
      // The upload waits until the form is submitted, so an icon that was merely tried out is not
      // sent.
      if (file) titleIcon = await uploadSkillIcon(file, host);
      // With the file forgotten and its address kept, running again after a failed save does not
      // upload it twice.
      file = undefined;
      // The trimmed name replaces the box's text in the settings, so the heading follows a name
      // changed in the form.
      const skill = { ...values, titleIcon, configJson: JSON.stringify({ ...settingsOf(box), text: values.name.trim() }) };
      await QZ_WireframeStoreManager.saveAIPromptBoxTemplate(skill, QZ_UserSession.getUser(), { id: host.project?.id ?? null });
    },
  });
  if (isDone) display_ActionIndicator('Skill created');
}
