import { html, render } from 'lit';
import type { SaveDialog } from '../../../contract/main/dialogs.ts';
import { shell } from '../common/shell.ts';

const { title, message, defaultPath = '' }: SaveDialog = JSON.parse(decodeURIComponent(location.search.slice(1)));
const nameStart = defaultPath.lastIndexOf('/') + 1;

show('');
document.querySelector('input')?.select();

function show(complaint: string): void {
  render(
    html`
      <form class="dialog-window" @submit=${save}>
        <h1>${title ?? message ?? 'Save'}</h1>
        <div class="fields">
          <label class="qz-field is-large"><span>Name</span><input name="name" value=${defaultPath.slice(nameStart)} required /></label>
          <label class="qz-field is-large">
            <span>Folder</span><input name="folder" value=${defaultPath.slice(0, nameStart) || '~'} required />
          </label>
          <p class="complaint" role="alert">${complaint}</p>
        </div>
        <div class="buttons">
          <button type="button" class="qz-btn is-large" @click=${() => shell.destroyWindow()}>Cancel</button>
          <button class="qz-btn is-main is-large">Save</button>
        </div>
      </form>
    `,
    document.body,
  );
}

async function save(event: SubmitEvent): Promise<void> {
  event.preventDefault();
  const given = Object.fromEntries(new FormData(event.target as HTMLFormElement));
  await shell.answerDialog(given).catch((error) => show(error.message));
}
