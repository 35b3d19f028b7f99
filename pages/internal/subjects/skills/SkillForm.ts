/*
 * Holds what is typed about a skill, new or existing, and saves it through the store manager. All
 * fields write into `values`, whose JSON is compared with an earlier copy to tell whether
 * something is unsaved. A draft or a loaded skill enters through `fill`, while a chosen picture is
 * kept apart as a file and uploaded only on saving. `submit` checks, uploads, saves and then tells
 * the library, and a failure at any of these steps leaves the form filled in for another try.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { QZ_WireframeStoreManager } from '#common/managers.ts';
import { problemText } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { dropDown, switchBox, textArea, textField } from '#common/widgets/controls.ts';
import { longestSkillInstructions, type OutputType } from '#contract/skills.ts';
import { typedFieldOf } from '../store/form.ts';
import { iconField } from './icon-field.ts';
import type { SkillDraft } from './SkillHost.ts';
import type { SkillLibrary } from './SkillLibrary.ts';
import { type LoadedSkill, loadOutputTypes, outputTypeOptions } from './skill.ts';
import { uploadSkillIcon } from './skill-icon.ts';

/**
 * The keys are the values that are saved, and the texts are what the choice shows.
 */
export const skillTypes = { write: 'Writes something new', read: 'Reads what is selected' } as const;

/** The form of a skill, before it is saved. */
export class SkillForm {
  /**
   * Every key is listed from the start. Later assignments keep this order, so equal contents give
   * equal JSON.
   */
  readonly values = {
    name: '',
    description: '',
    systemPrompt: '',
    placeholderText: '',
    tags: '',
    titleIcon: '',
    outputType: '',
    skillType: 'write' as keyof typeof skillTypes,
    isOffered: false,
    approved: false,
  };
  /** The id of the skill that is changed, and what else its settings hold. */
  private edited: LoadedSkill | undefined;
  /** A picture of this machine, until it is stored. */
  private file: File | undefined;
  /**
   * Loaded by the constructor; until then the choice of outputs has no types to offer.
   */
  private types: Readonly<Record<string, OutputType>> = {};
  /**
   * The JSON of `values` at the start, against which changes are measured.
   */
  private before = '';
  private problem = '';
  /**
   * True from the passed check until the request has ended either way. It disables the button and
   * keeps a second click from saving twice.
   */
  private isSaving = false;

  constructor(
    private readonly library: SkillLibrary,
    outputType: string,
  ) {
    this.values.outputType = outputType;
    // Taken after the output type is set, so that the preset does not count as a change.
    this.before = this.written;
    void loadOutputTypes().then((types) => {
      this.types = types;
      library.redraw();
    });
  }

  /**
   * Makes the form for an existing skill. The name in the settings goes before that of the record,
   * and the record's description, tags and icon replace any in the settings.
   */
  static of(library: SkillLibrary, loaded: LoadedSkill): SkillForm {
    const { record, settings } = loaded;
    const form = new SkillForm(library, settings.outputType || library.host.usualOutput);
    const { description, tags, titleIcon, isOffered, approved } = record;
    form.fill({ ...settings, name: settings.text || record.name || '', description, tags, titleIcon } as SkillDraft);
    // `fill` leaves these two alone, so that a draft cannot offer or approve a skill; here they
    // come from the record.
    Object.assign(form.values, { isOffered, approved });
    form.edited = loaded;
    // Taken again, as the constructor's copy was of an empty form and every loaded skill would
    // look changed.
    form.before = form.written;
    return form;
  }

  /** The user has written something that is not saved. */
  get isChanged(): boolean {
    // The file is asked about separately, since it is not part of `values`.
    return this.written !== this.before || this.file !== undefined;
  }

  /** What a draft does not say stays empty; what the skill makes is the user's choice. */
  fill({ name, description, systemPrompt, placeholderText, tags, titleIcon, skillType }: SkillDraft): void {
    const texts = { name, description, systemPrompt, placeholderText, tags, titleIcon };
    // Null and `undefined` become empty text and a number becomes its digits, so the fields always
    // hold strings.
    Object.assign(this.values, Object.fromEntries(Object.entries(texts).map(([field, value]) => [field, String(value ?? '')])));
    // Anything but `read`, even a missing type, counts as `write`.
    this.values.skillType = skillType === 'read' ? 'read' : 'write';
  }

  draw(): TemplateResult {
    const { values, library, types } = this;
    const { hasReadSkills } = library.host;
    const field = <Name extends keyof typeof values>(name: Name) => typedFieldOf(values, name, library.redraw);
    const kind = hasReadSkills
      ? html`<div class="qz-label">What it does${dropDown('What it does', field('skillType'), skillTypes)}</div>`
      : html`<div class="qz-label">What it makes${dropDown<string>('What it makes', field('outputType'), outputTypeOptions(types))}</div>`;
    return html`<div class="qz-scroll skills-form">
      <div class="qz-line">${this.iconField()}${textField('Name', field('name'), { id: 'qzSkillName', maxLength: 200 })}${kind}</div>
      ${textField('Description', field('description'), { placeholder: 'What one gets, in a few words', maxLength: 300 })}
      ${textArea('Instructions', field('systemPrompt'), { id: 'qzSkillInstructions', rows: 7, maxLength: longestSkillInstructions, placeholder: 'What the AI should mind every time: parts, order, length, tone' })}
      <div class="qz-line">
        ${textField('Hint in the prompt', field('placeholderText'), { placeholder: 'Such as “What do you launch?”', maxLength: 100 })}
        ${textField('Tags', field('tags'), { maxLength: 200 })}
      </div>
      <p class="qz-quiet">Your team has it as soon as it is saved.</p>
      ${switchBox('Offer it to everybody, once it was reviewed', field('isOffered'))}
      ${library.isStaff && values.isOffered ? switchBox('Show it in the public library', field('approved')) : nothing}
      ${this.problem ? html`<p class="qz-error" role="alert">${this.problem}</p>` : nothing}
    </div>`;
  }

  button(): TemplateResult {
    // The label depends on whether a skill was loaded, not on what the fields hold.
    const { isSaving, edited } = this;
    return html`<button class="qz-btn is-large is-main" ?disabled=${isSaving} @click=${() => isSaving || this.submit()}>
      ${isSaving ? html`<i class="qz-spinner"></i>` : nothing}${edited ? 'Update Skill' : 'Create Skill'}
    </button>`;
  }

  private get written(): string {
    return JSON.stringify(this.values);
  }

  private iconField(): TemplateResult {
    const { values, library } = this;
    // A picture not yet stored is shown by its local address, ahead of the icon that was saved.
    const shown = this.file ? this.preview : values.titleIcon;
    const take = (titleIcon: string, file?: File) => {
      // An object URL keeps its file in memory until it is revoked, so the former one is released
      // before it is replaced. With no former one the text is empty, and revoking that does
      // nothing.
      URL.revokeObjectURL(this.preview);
      this.file = file;
      this.preview = file ? URL.createObjectURL(file) : '';
      values.titleIcon = titleIcon;
      library.redraw();
    };
    return iconField(shown, library.host, take);
  }

  private preview = '';

  /** Saves the skill. Until the service has it, everything stays as it was written. */
  private async submit(): Promise<void> {
    const { values, library, edited } = this;
    // Finds the first gap only, as the id of its field and the message. With both texts blank, the
    // name is reported. With neither blank, the empty list leaves both variables `undefined`.
    const [missing, problem] =
      (!values.name.trim() && ['qzSkillName', 'Skill name is required']) ||
      (!values.systemPrompt.trim() && ['qzSkillInstructions', 'Say what the AI should mind.']) ||
      [];
    this.problem = problem ?? '';
    // A form with a gap never enters the saving state, which matters because the return below
    // skips the `finally`.
    this.isSaving = !missing;
    library.redraw();
    // The ids match those given to the two fields in `draw`, and a change there has to be made
    // here too.
    if (missing) return document.getElementById(missing)?.focus();
    try {
      if (this.file) {
        // The stored address goes into `values` and the file is forgotten, so that a retry after a
        // failed save does not upload the picture again.
        values.titleIcon = await uploadSkillIcon(this.file, library.host);
        this.file = undefined;
      }
      // What remains in `settings` is `systemPrompt`, `placeholderText`, `outputType` and
      // `skillType`.
      const { name, description, tags, titleIcon, isOffered, approved, ...settings } = values;
      // The loaded settings come first, so those without a field in this form survive an update,
      // while the form's own values win. The name is stored here as `text`, which `of` reads back.
      const configJson = JSON.stringify({ ...edited?.settings, ...settings, text: name.trim() });
      // Without a loaded skill the id is `undefined`; an existing one keeps its own.
      const skill = { id: edited?.record.id ?? undefined, name, description, tags, titleIcon, isOffered, approved, configJson };
      const project = { id: library.host.project?.id ?? null };
      const saved = await QZ_WireframeStoreManager.saveAIPromptBoxTemplate(skill, QZ_UserSession.getUser(), project);
      display_ActionIndicator(edited ? 'Skill updated' : 'Skill created');
      // The user may have opened another form while this one was being saved, and the library must
      // not be led away from it. The second argument is true for a new skill.
      if (library.form === this) await library.saved(saved, !edited);
    } catch (error) {
      // Also reached when the library fails after the save, as that call is awaited within the
      // same `try`.
      this.problem = problemText(error);
    } finally {
      // Runs after success and failure alike, so the button can be pressed again.
      this.isSaving = false;
      library.redraw();
    }
  }
}
