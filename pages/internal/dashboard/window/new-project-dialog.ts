import { html, nothing, type TemplateResult } from 'lit';
import { choice, dropDown } from '../../common/widgets/choices.ts';
import { type Dialog, openDialog } from '../../common/widgets/dialog.ts';
import { searchField } from '../../common/widgets/text-fields.ts';
import { blank, type CategoryType, categoryTypes, findCategories, type ProjectCategory } from '../catalogue.ts';
import { type ProjectController, untitled } from '../ProjectController.ts';

/** Lets the user name a new wireframe and choose what it starts from, and on the home view where it goes. */
export async function openNewProjectDialog(controller: ProjectController): Promise<void> {
  const spaces = Object.fromEntries(controller.offeredSpaces.map(({ id, title }) => [id, title]));
  const chosen = { title: untitled, category: blank, spaceId: Object.keys(spaces)[0] ?? '' };
  const shown = { type: 'all' as CategoryType, text: '' };
  let problem = '';
  let isCreating = false;

  const create = async (dialog: Dialog<void>) => {
    if (isCreating || !chosen.title.trim()) return;
    isCreating = true;
    dialog.redraw();
    try {
      await controller.createProject(chosen.title, chosen.category, chosen.spaceId);
      dialog.close();
    } catch (error) {
      problem = (error as Error).message;
      isCreating = false;
      dialog.redraw();
    }
  };
  const createFile = (dialog: Dialog<void>) => {
    dialog.close();
    void controller.createLocalFile(chosen.title, chosen.category);
  };
  /** A field of the dialog's state, which shows at once. */
  const property = <State extends object, Name extends keyof State>(dialog: Dialog<void>, state: State, name: Name) => ({
    value: state[name],
    write: (value: State[Name]) => {
      state[name] = value;
      dialog.redraw();
    },
  });

  await openDialog({
    title: 'New wireframe',
    width: 640,
    body: (dialog) => {
      const title = property(dialog, chosen, 'title');
      const category = property(dialog, chosen, 'category');
      const listed = findCategories(shown.type, shown.text);
      return html`<div class="qz-form">
        <div class="dashboard-new-name">
          <label class="qz-label"
            >Name<span class="qz-field"
              ><input
                autofocus
                maxlength="200"
                value=${chosen.title}
                @input=${({ currentTarget }: Event) => title.write((currentTarget as HTMLInputElement).value)}
                @focus=${({ currentTarget }: Event) => (currentTarget as HTMLInputElement).select()} /></span
          ></label>
          ${
            chosen.spaceId
              ? html`<div class="qz-label">Space${dropDown('Space', property(dialog, chosen, 'spaceId'), spaces)}</div>`
              : nothing
          }
        </div>
        <div class="qz-line">
          <div class="qz-grow">${choice('Type', property(dialog, shown, 'type'), categoryTypes)}</div>
          ${searchField('Search', property(dialog, shown, 'text'))}
        </div>
        <div class="dashboard-categories" role="group" aria-label="Starts from">
          ${listed.map((each) => categoryButton(each, category, () => create(dialog)))}
          ${listed.length === 0 ? html`<p class="qz-quiet" role="status">Nothing matches.</p>` : nothing}
        </div>
        ${problem ? html`<p class="qz-error" role="alert">${problem}</p>` : nothing}
      </div>`;
    },
    footer: (dialog) => html`<button class="qz-btn is-large" @click=${() => createFile(dialog)}>Create as a file…</button>
      <span class="qz-grow"></span>
      <button class="qz-btn is-large" @click=${() => dialog.close()}>Cancel</button>
      <button class="qz-btn is-main is-large" ?disabled=${isCreating || !chosen.title.trim()} @click=${() => create(dialog)}>Create</button>`,
  });
}

function categoryButton(
  category: ProjectCategory,
  { value, write }: { value: ProjectCategory; write: (category: ProjectCategory) => void },
  create: () => void,
): TemplateResult {
  const { name, size } = category;
  const { width, height } = size ?? { width: 4, height: 3 };
  return html`<button type="button" class="dashboard-category" aria-pressed=${category === value} @click=${() => write(category)} @dblclick=${create}>
    <span class="qz-card-picture"
      ><i class=${size ? '' : 'is-open'} style="aspect-ratio: ${width} / ${height}; ${width > height ? 'width: 64%' : 'height: 72%'}"></i
    ></span>
    <b>${name}</b><small>${size ? `${width} × ${height}` : 'Grows as you draw'}</small>
  </button>`;
}
