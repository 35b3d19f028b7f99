/*
 * Runs the dialog that adds an embed to a workspace, and a smaller one for suggesting a service.
 * All input lives in one form object, and each edit goes through change, which redraws the dialog.
 * Sending reads the embed code, creates the item, closes the dialog, announces the item to the
 * members and then has its thumbnail made. A failure to create keeps the dialog open with
 * everything typed and the reason.
 */
import { matchesSearch } from '#contract/search.ts';
import '../designs.css';
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { QZ_DesignEmbedManager } from '#common/managers.ts';
import { problemText, tellProblem } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_Project } from '#common/records/QZ_Project.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { searchField } from '#common/widgets/fields/text-fields.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { notice } from '#common/widgets/notice.ts';
import { longestTitle } from '#contract/records/ProjectRecord.ts';
import { announceNew } from '../announce.ts';
import { typed } from '../fields.ts';
import { embedAppList, iconOfService, readEmbedCode } from './services.ts';
import { updateThumbnail } from './thumbnails.ts';

/** Asks for a title and an embed code, and stays until the workspace has the embed. */
export async function createNewDesignEmbedHandler(spaceId: string): Promise<void> {
  // An empty icon means that none was chosen, and the sign then follows the embed code.
  const form = { title: '', embedCode: '', icon: '', search: '', problem: '', isSending: false };
  const change = (dialog: Dialog<void>, changed: Partial<typeof form>) => {
    // Any change clears the last problem, unless it brings one itself: changed is applied after
    // the empty value.
    Object.assign(form, { problem: '' }, changed);
    dialog.redraw();
  };

  const create = async (dialog: Dialog<void>) => {
    const found = readEmbedCode(form.embedCode);
    // The button is disabled while sending, but Enter in the code field still gets here, so a
    // second press must stop at this line or the embed would be created twice.
    if (form.isSending) return;
    if (!form.title.trim()) return change(dialog, { problem: 'Give the embed a title.' });
    // A bare address is refused here too, as readEmbedCode wants at least one element.
    if (!found) return change(dialog, { problem: 'Paste the embed code that the service offers, such as <iframe …>.' });
    change(dialog, { isSending: true });
    try {
      // What was found adds origurl and embedType. A code of an unknown service passes as well,
      // with the type other.
      const embed = { title: form.title, embedCode: form.embedCode.trim(), icon: form.icon, ...found };
      const project = new QZ_Project().cast(await QZ_DesignEmbedManager.create(QZ_UserSession.getUser(), spaceId, embed));
      dialog.close();
      await announceNew(project);
      // Not awaited, so the catch below would miss its failure and it needs a handler of its own.
      // The embed exists by then, with or without a thumbnail.
      updateThumbnail(project).catch(tellProblem);
    } catch (error) {
      change(dialog, { isSending: false, problem: problemText(error) });
    }
  };

  const body = (dialog: Dialog<void>) => {
    // Worked out at each drawing, so pasting a code from Vimeo changes the sign at once, while a
    // chosen icon stays. No code or an unknown service gives the general code icon.
    const sign = form.icon || (readEmbedCode(form.embedCode)?.embedType ?? '');
    const chooseIcon = ({ currentTarget }: Event) =>
      openMenu(
        currentTarget as HTMLElement,
        embedAppList.map(({ id, name, icon }) => ({ label: name, icon, run: () => change(dialog, { icon: id }) })),
      );
    const useKey = (event: KeyboardEvent) => {
      // Enter sends the form, and Shift with Enter still starts a new line in the code.
      if (event.key !== 'Enter' || event.shiftKey) return;
      event.preventDefault();
      void create(dialog);
    };
    const found = embedAppList.filter(({ name }) => matchesSearch(name, form.search));
    return html`<div class="design-embed-form">
      <div class="qz-form">
        <div class="qz-line">
          <label class="qz-label qz-grow">Title<span class="qz-field is-large">
            <input autofocus maxlength=${longestTitle} @input=${(event: Event) => change(dialog, { title: typed(event) })} />
          </span></label>
          <button class="qz-btn is-large" aria-label="Icon" data-tooltip aria-haspopup="menu" @click=${chooseIcon}>${icon(iconOfService(sign))}</button>
        </div>
        <label class="qz-label">Embed code<textarea class="qz-field qz-scroll" rows="10" spellcheck="false" placeholder='<iframe src="https://…"></iframe>'
          @input=${(event: Event) => change(dialog, { embedCode: typed(event) })} @keydown=${useKey}></textarea></label>
        ${form.problem ? html`<p class="qz-error" role="alert">${form.problem}</p>` : nothing}
      </div>
      <aside @keydown=${(event: KeyboardEvent) => event.key === 'Enter' && event.target instanceof HTMLInputElement && event.preventDefault()}>
        ${searchField('Search services', { value: form.search, write: (search) => change(dialog, { search }) })}
        <ul class="qz-scroll" aria-label="Services" tabindex="0">${found.map((app) => html`<li class="qz-line">${icon(app.icon)}${app.name}</li>`)}</ul>
        <button class="qz-btn" @click=${suggestService}>Suggest a service…</button>
      </aside>
    </div>`;
  };

  await openDialog({
    title: 'Add an embed',
    width: 680,
    body,
    footer: (dialog) => html`<button class="qz-btn is-large" @click=${() => dialog.close()}>Cancel</button>
      <button class="qz-btn is-main is-large" ?disabled=${form.isSending} @click=${() => create(dialog)}>Add embed</button>`,
  });
}

/** Asks which service is missing, in a dialog over the form, which keeps what was typed. */
async function suggestService(): Promise<void> {
  let [name, problem] = ['', ''];
  const submit = (dialog: Dialog<void>) => {
    // The name is already trimmed, so spaces alone count as empty. 200 characters pass and 201 do
    // not.
    problem = !name ? 'Service name cannot be empty' : name.length > 200 ? 'Service name cannot exceed 200 characters' : '';
    if (problem) return dialog.redraw();
    dialog.close();
    // The dialog has closed by now, so both outcomes are told outside it.
    QZ_DesignEmbedManager.suggest(QZ_UserSession.getUser(), name).then(() => notice('Thanks for your suggestion'), tellProblem);
  };
  const write = (event: Event) => {
    // No redraw is needed, as the field holds its own text. A problem that is shown stays until
    // the next try.
    name = typed(event).trim();
  };
  await openDialog({
    title: 'Suggest a service',
    isQuestion: true,
    width: 400,
    body: () =>
      html`<label class="qz-label">Service name<span class="qz-field is-large"><input autofocus @input=${write} /></span></label>${problem ? html`<p class="qz-error" role="alert">${problem}</p>` : nothing}`,
    footer: (dialog) => html`<button class="qz-btn is-large" @click=${() => dialog.close()}>Cancel</button>
      <button class="qz-btn is-main is-large" @click=${() => submit(dialog)}>Send</button>`,
  });
}
