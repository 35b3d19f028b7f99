/*
 * Shows the dialog for a new wireframe and hands the result to the project controller, as a
 * project or as a local file. One NewProjectForm holds the state for as long as the dialog is
 * open. Inputs get a Property from field; its write changes the state, filters the list again and
 * redraws the dialog, so that body and footer show the same form.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { longestTitle } from '../../../../contract/records/ProjectRecord.ts';
import { problemText } from '../../common/problems.ts';
import { choice, dropDown } from '../../common/widgets/choices.ts';
import { type Dialog, openDialog } from '../../common/widgets/dialog.ts';
import type { Property } from '../../common/widgets/property.ts';
import { searchField } from '../../common/widgets/text-fields.ts';
import { blank, type CategoryType, categories, categoryTypes, findCategories, type ProjectCategory } from '../catalogue.ts';
import { type ProjectController, untitled } from '../ProjectController.ts';

/** Lets the user name a new wireframe and choose what it starts from, and on the home view where it goes. */
export async function openNewProjectDialog(controller: ProjectController): Promise<void> {
  const form = new NewProjectForm(controller);
  await openDialog({
    title: 'New wireframe',
    width: 640,
    body: (dialog) => form.draw(dialog),
    footer: (dialog) => html`<button class="qz-btn is-large" @click=${() => form.createFile(dialog)}>Create as a file…</button>
      <span class="qz-grow qz-quiet qz-clip">Wireframe - ${form.category.name}</span>
      <button class="qz-btn is-large" @click=${() => dialog.close()}>Cancel</button>
      <button class="qz-btn is-main is-large" ?disabled=${!form.isReady} @click=${() => form.create(dialog)}>Create</button>`,
  });
}

class NewProjectForm {
  title = untitled;
  category = blank;
  /**
   * Starts as the first key of spaces. With none offered, draw leaves the Space choice out.
   */
  spaceId: string;
  /** What the list is filtered by. */
  type: CategoryType = 'all';
  text = '';

  private readonly spaces: Record<string, string>;
  /**
   * The categories that pass the present type and search text; each write works them out again.
   */
  private listed = categories;
  private isCreating = false;
  private problem = '';

  constructor(private readonly controller: ProjectController) {
    this.spaces = Object.fromEntries(controller.offeredSpaces.map(({ id, title }) => [id, title]));
    this.spaceId = Object.keys(this.spaces)[0] ?? '';
  }

  get isReady(): boolean {
    // An empty list blocks creating, because the category chosen earlier is kept then but is no
    // longer in sight.
    return !this.isCreating && this.title.trim() !== '' && this.listed.length > 0;
  }

  /** The dialog stays, with the service's reason, when the project cannot be made. */
  async create(dialog: Dialog<void>): Promise<void> {
    // A double click on a category arrives here without passing the Create button, so the button's
    // disabled state is not enough.
    if (!this.isReady) return;
    // Set before the first await, so that a second call during the request returns at the check
    // above.
    this.isCreating = true;
    dialog.redraw();
    try {
      await this.controller.createProject(this.title, this.category, this.spaceId);
      dialog.close();
    } catch (error) {
      this.problem = problemText(error);
    }
    // Reached after success and failure alike, so a failed attempt can be repeated.
    this.isCreating = false;
    dialog.redraw();
  }

  createFile(dialog: Dialog<void>): void {
    // Closed first, and the file is not waited for: nothing of its outcome comes back to this
    // dialog.
    dialog.close();
    void this.controller.createLocalFile(this.title, this.category);
  }

  draw(dialog: Dialog<void>): TemplateResult {
    const space = html`<div class="qz-label">Space${dropDown<string>('Space', this.field('spaceId', dialog), this.spaces)}</div>`;
    const category = this.field('category', dialog);
    return html`<div class="qz-form">
      <div class="dashboard-new-name">${nameField(this.field('title', dialog))}${this.spaceId ? space : nothing}</div>
      <div class="qz-line">
        <div class="qz-grow">${choice('Type', this.field('type', dialog), categoryTypes)}</div>
        ${searchField('Search', this.field('text', dialog))}
      </div>
      <div class="dashboard-categories" role="group" aria-label="Starts from">
        ${this.listed.map((each) => categoryButton(each, category, () => this.create(dialog)))}
        ${this.listed.length === 0 ? html`<p class="qz-quiet" role="status">Nothing matches.</p>` : nothing}
      </div>
      ${this.problem ? html`<p class="qz-error" role="alert">${this.problem}</p>` : nothing}
    </div>`;
  }

  /**
   * Pairs the present value of one member with a way to write it. The value is read at the time of
   * drawing, so draw asks for a new pair on every redraw.
   */
  private field<Name extends 'title' | 'category' | 'spaceId' | 'type' | 'text'>(name: Name, dialog: Dialog<void>): Property<this[Name]> {
    const write = (value: this[Name]) => {
      this[name] = value;
      // A new type starts with its whole list: a search typed for the earlier type could hide all
      // of it.
      if (name === 'type') this.text = '';
      this.listed = findCategories(this.type, this.text);
      // Enter creates what the user sees.
      if (!this.listed.includes(this.category)) this.category = this.listed[0] ?? this.category;
      dialog.redraw();
    };
    return { value: this[name], write };
  }
}

/** The text can be typed over at once. */
function nameField({ value, write }: Property<string>): TemplateResult {
  const type = ({ currentTarget }: Event) => write((currentTarget as HTMLInputElement).value);
  const select = ({ currentTarget }: Event) => (currentTarget as HTMLInputElement).select();
  return html`<label class="qz-label"
    >Name<span class="qz-field"><input autofocus maxlength=${longestTitle} value=${value} @input=${type} @focus=${select} /></span
  ></label>`;
}

function categoryButton(category: ProjectCategory, { value, write }: Property<ProjectCategory>, create: () => void): TemplateResult {
  const { name, size } = category;
  const { width, height } = size ?? { width: 4, height: 3 };
  // The longer side is fixed and the other follows from the ratio. A size of 1200 × 800 gets a
  // width of 64%; 400 × 800, or a square, gets a height of 72%. Without a size the shape is 4 / 3.
  const shape = `aspect-ratio: ${width} / ${height}; ${width > height ? 'width: 64%' : 'height: 72%'}`;
  return html`<button
    type="button"
    class="dashboard-category"
    aria-pressed=${category === value}
    @click=${() => write(category)}
    @dblclick=${create}
  >
    <span class="qz-card-picture"><i class=${size ? '' : 'is-open'} style=${shape}></i></span>
    <b>${name}</b><small>${size ? `${width} × ${height}` : 'Grows as you draw'}</small>
  </button>`;
}
