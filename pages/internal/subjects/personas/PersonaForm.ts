import { cutText } from '#contract/cut-text.ts';
import '../skills/skills.css';
import { html, nothing, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { artworkURL } from '#common/records/asset-addresses.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { dropDown, textArea, textField, toolButton } from '#common/widgets/controls.ts';
import { longestPersonaPrompt, mostStarters, type PersonaDraft, type PersonaRow, personaCategories } from '#contract/personas.ts';
import { chooseIconFile } from '../skills/skill-icon.ts';
import { typedFieldOf } from '../store/form.ts';
import { personaAvatar } from './persona-avatar.ts';

/** The fields of a draft, from whatever the AI or the library has said. */
export const rowToForm = (row: Partial<PersonaDraft>): PersonaDraft => {
  const { name = '', description = '', category = 'general', builderRole = '', systemPrompt = '' } = row;
  const { iconUrl = '', iconStyleGuide = '', starterQuestions = [] } = row;
  // One of our own pictures comes as its path.
  const icon = iconUrl.replace(/^\/(?=\w)/, artworkURL(''));
  return { name, description, category, builderRole, systemPrompt, iconUrl: icon, iconStyleGuide, starterQuestions };
};

type Values = { -readonly [Field in keyof PersonaDraft]: string };

function valuesOf(draft: Partial<PersonaDraft>): Values {
  const { starterQuestions, ...texts } = rowToForm(draft);
  return { ...texts, starterQuestions: starterQuestions.join('\n') };
}

/** The form of a persona, before the library has it. */
export class PersonaForm {
  readonly values: Values;
  /** A picture of this machine, until it is stored. */
  file: File | undefined;
  problem = '';
  isDrawing = false;
  private preview = '';
  /** What the library has; nothing of what the AI has written, which is lost too if nobody saves it. */
  private before: Values | undefined;

  constructor(
    draft: Partial<PersonaDraft>,
    /** The one of the library that is changed. */
    public edited: PersonaRow | undefined,
    private readonly redraw: () => void,
    /** Has an icon drawn. Answers its address; without it nobody can. */
    private readonly drawIcon: (styleGuide: string) => Promise<string>,
  ) {
    this.values = valuesOf(draft);
    if (edited || !draft.name) this.before = valuesOf(draft);
  }

  get isChanged(): boolean {
    return JSON.stringify(this.values) !== JSON.stringify(this.before) || this.file !== undefined;
  }

  /** A colleague has saved this one meanwhile. What was not touched here is as they have left it. */
  follow(saved: PersonaRow): void {
    const { values, before } = this;
    const now = valuesOf(saved);
    const taken = Object.entries(now).filter(([name]) => Reflect.get(values, name) === Reflect.get(before ?? {}, name));
    Object.assign(values, Object.fromEntries(taken));
    this.before = now;
  }

  /** A colleague has deleted this one. What is written here can become a new one. */
  loseEdited(): void {
    this.edited = undefined;
    this.before = undefined;
  }

  get draft(): PersonaDraft {
    const { values } = this;
    const questions = values.starterQuestions.split('\n').map((line) => cutText(line.trim(), 200));
    return { ...values, starterQuestions: questions.filter(Boolean).slice(0, mostStarters) };
  }

  draw(): TemplateResult {
    const { values, problem } = this;
    const field = <Name extends keyof typeof values>(name: Name) => typedFieldOf(values, name, this.redraw);
    const categories = Object.fromEntries(Object.entries(personaCategories).map(([id, { label }]) => [id, label]));
    const error = problem && !values.name.trim() ? { error: problem } : {};
    return html`<div class="qz-scroll skills-form">
      <div class="qz-line">
        ${textField('Name', field('name'), { id: 'qzPersonaName', maxLength: 80, ...error })}
        ${textField('Role', field('builderRole'), { maxLength: 120, placeholder: 'Such as “Product manager”' })}
        <div class="qz-label">Category${dropDown<string>('Category', field('category'), categories)}</div>
      </div>
      ${textArea('About', field('description'), { rows: 2, maxLength: 500 })}
      ${textArea('Instructions', field('systemPrompt'), { rows: 4, maxLength: longestPersonaPrompt, placeholder: 'How it works and speaks, and what it minds' })}
      ${textArea('Starter questions, one a line', field('starterQuestions'), { rows: 3 })}
      ${this.iconFields()}
      ${problem && !error.error ? html`<p class="qz-error" role="alert">${problem}</p>` : nothing}
    </div>`;
  }

  /** The form is left. */
  end(): void {
    URL.revokeObjectURL(this.preview);
  }

  private iconFields(): TemplateResult {
    const { values, isDrawing } = this;
    const shown = { characterName: values.name, profileImageUrl: this.preview, titleIcon: values.iconUrl };
    return html`<div class="qz-line">
      ${personaAvatar(shown, 48)}
      ${textField('Icon Style Guide', typedFieldOf(values, 'iconStyleGuide', this.redraw), { maxLength: 500, placeholder: 'Such as “A friendly fox in flat colours”' })}
      <button class="qz-btn is-large" ?disabled=${isDrawing} @click=${() => this.generateIcon()}>
        ${isDrawing ? html`<i class="qz-spinner"></i>` : icon('sparkles')}Draw
      </button>
      <button class="qz-btn is-large" @click=${() => this.uploadIcon()}>${icon('upload')}Upload</button>
      ${this.preview || values.iconUrl ? toolButton('Remove the icon', 'x', () => this.takeIcon('')) : nothing}
    </div>`;
  }

  private takeIcon(iconUrl: string, file?: File): void {
    URL.revokeObjectURL(this.preview);
    this.file = file;
    this.preview = file ? URL.createObjectURL(file) : '';
    Object.assign(this.values, { iconUrl });
    this.redraw();
  }

  private async uploadIcon(): Promise<void> {
    const file = await chooseIconFile();
    if (file) this.takeIcon('', file);
  }

  private async generateIcon(): Promise<void> {
    const styleGuide = this.values.iconStyleGuide.trim();
    if (!styleGuide) return display_ActionIndicator('Fill in the Icon Style Guide first');
    if (this.isDrawing) return;
    this.isDrawing = true;
    this.redraw();
    try {
      this.takeIcon(await this.drawIcon(styleGuide));
    } catch (error) {
      display_ActionIndicator((error as Error).message);
    } finally {
      this.isDrawing = false;
      this.redraw();
    }
  }
}
