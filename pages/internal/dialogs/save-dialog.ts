/*
 * Asks for a name and a folder to save under, and answers the shell with both. The query string
 * gives the title and the suggested path. state holds what the user has typed or chosen, and
 * listing what the shell last returned; show merges a change into state and draws the page from
 * both. enter moves to another folder, and save sends the answer, showing a complaint when that
 * fails.
 */
import { html, nothing, render, type TemplateResult } from 'lit';
import { live } from 'lit/directives/live.js';
import { icon } from '#common/icons.ts';
import { shell } from '#common/shell.ts';
import { startWindow } from '#common/start-window.ts';
import type { FolderListing, SaveDialog } from '#contract/main/dialogs.ts';

const { title, message, defaultPath = '' }: SaveDialog = JSON.parse(decodeURIComponent(location.search.slice(1)));
/**
 * Keeps what follows the last slash or backslash: /plans/home.txt gives home.txt.
 */
const state = { name: defaultPath.replace(/^.*[/\\]/, ''), folder: '', complaint: '' };
let listing: FolderListing = { path: '', entries: [] };

startWindow();
document.title = title ?? 'Save';
addEventListener('keydown', ({ key, defaultPrevented }) => key === 'Escape' && !defaultPrevented && void shell.destroyWindow());
// Without a folder the choice of where to begin is left to the shell. Even a failure draws the
// form, so the input exists for the lines below.
await enter();
document.querySelector('input')?.focus();
// Selects the name up to its last dot, so that typing keeps the extension: 4 characters of
// plan.txt.
document.querySelector('input')?.setSelectionRange(0, state.name.replace(/\.[^.]*$/, '').length);

function show(change: Partial<typeof state>): void {
  const { name, folder, complaint } = Object.assign(state, change);
  const { parent, entries } = listing;
  const type = ({ currentTarget }: Event) => {
    const { name, value } = currentTarget as HTMLInputElement;
    // The input's name attribute, name or folder, is the key in state. A complaint goes as soon as
    // the user types.
    show({ [name]: value, complaint: '' });
  };
  // A name and a folder are the answer to one question; at the next one they would be somebody else's.
  render(
    html`<main><form class="dialog-window" @submit=${save}>
      <h1>${title ?? message ?? 'Save'}</h1>
      <div class="fields">
        <label class="qz-field is-large"><span>Name</span><input name="name" data-passing .value=${live(name)} required @input=${type} /></label>
        <div class="qz-line">
          <label class="qz-field is-large qz-grow">
            <span>Folder</span><input name="folder" data-passing .value=${live(folder)} required @input=${type} @keydown=${enterTyped} />
          </label>
          <button type="button" class="qz-tool" aria-label="Up" ?disabled=${!parent} @click=${() => enter(parent)}>${icon('arrow-up')}</button>
          <button type="button" class="qz-tool" aria-label="Home" @click=${() => enter('~')}>${icon('home')}</button>
        </div>
        <div class="qz-list entries" role="group" aria-label="In this folder" @keydown=${step}>
          ${entries.map(row)}${entries.length === 0 ? html`<p class="qz-quiet">No folders or files of this kind</p>` : nothing}
        </div>
        <p class="complaint" role="alert">${complaint}</p>
      </div>
      <div class="buttons">
        <button type="button" class="qz-btn is-large" @click=${() => shell.destroyWindow()}>Cancel</button>
        <button class="qz-btn is-main is-large">Save</button>
      </div>
    </form></main>`,
    document.body,
  );
}

/** The Tab key stops at the first row, and arrow keys go on from there. */
function row({ name, path, isFolder }: FolderListing['entries'][number], index: number): TemplateResult {
  const choose = ({ detail }: MouseEvent) => {
    // The second click of a double click would meet a row of the next folder.
    if (detail > 1) return;
    if (isFolder) void enter(path);
    else show({ name });
  };
  return html`<button type="button" class="qz-row" tabindex=${index === 0 ? 0 : -1} @click=${choose}>
    ${icon(isFolder ? 'folder' : 'file')}<span class="qz-clip">${name}</span>
  </button>`;
}

function step(event: KeyboardEvent): void {
  const { nextElementSibling, previousElementSibling } = event.target as Element;
  // At the first or last row the sibling is null, and other keys have no entry; in both cases the
  // key is left to the browser.
  const next = { ArrowDown: nextElementSibling, ArrowUp: previousElementSibling }[event.key];
  if (!(next instanceof HTMLElement)) return;
  event.preventDefault();
  next.focus();
}

function enterTyped(event: KeyboardEvent): void {
  if (event.key !== 'Enter') return;
  // Enter would otherwise submit the form and save, rather than open the typed folder.
  event.preventDefault();
  void enter(state.folder);
}

async function enter(folder?: string): Promise<void> {
  // Noted before the redraw, which may remove the row that has focus.
  const wasInList = document.activeElement?.matches('.qz-row');
  try {
    // On failure the assignment does not happen, so the earlier listing and the typed folder stay
    // beside the complaint.
    listing = await shell.listDialogFolder(folder);
    show({ folder: listing.path, complaint: '' });
    document.querySelector('.entries')?.scrollTo({ top: 0 });
    if (wasInList) (document.querySelector<HTMLElement>('.qz-row') ?? document.querySelector('input'))?.focus();
  } catch (error) {
    show({ complaint: (error as Error).message });
  }
}

async function save(event: SubmitEvent): Promise<void> {
  event.preventDefault();
  await shell.answerDialog({ name: state.name.trim(), folder: state.folder }).catch((error) => show({ complaint: error.message }));
}
