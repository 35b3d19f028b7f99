/*
 * Opens a sharing dialog as soon as the section is drawn, and offers a button that opens it again.
 * The dialog gets its body and footer as functions that return templates, and its people come from
 * a fixed list.
 */
import { html, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { avatar } from '#common/widgets/avatar.ts';
import { openDialog } from '#common/widgets/dialog.ts';

export const title = 'Dialog';

const people = [
  { name: 'Ines Okafor', id: 'ines.okafor@northbeam.studio', role: 'Owner' },
  { name: 'Mara Olsen', id: 'mara.olsen@northbeam.studio', role: 'Admin' },
  { name: 'Jonas Lind', id: 'jonas.lind@northbeam.studio', role: 'Editor' },
];

const share = () =>
  openDialog({
    title: 'Share Field research',
    // The invite field and button have no handlers, so they show the layout only. The autofocus
    // attribute marks the input as the place where typing should start.
    body: () => html`<div class="qz-form">
      <div class="qz-line">
        <label class="qz-field is-large qz-grow"><input placeholder="Email of a colleague" aria-label="Email" autofocus /></label>
        <button class="qz-btn is-large">Invite</button>
      </div>
      <ul class="qz-people">
        ${people.map(
          (person) => html`<li>
            ${avatar(person, 'large')}<span class="qz-grow">${person.name}<small>${person.id}</small></span><span class="qz-quiet">${person.role}</span>
          </li>`,
        )}
      </ul>
    </div>`,
    // The footer receives the dialog itself, which is how the Done button can close it. The
    // growing empty span pushes that button to the far end.
    footer: (dialog) =>
      html`<button class="qz-btn is-large">${icon('link')}Copy space link</button><span class="qz-grow"></span>
        <button class="qz-btn is-main is-large" @click=${() => dialog.close()}>Done</button>`,
  });

export const template = (): TemplateResult => {
  // Each call of the template opens a dialog, not just the first. Its result is dropped with void,
  // as nothing here waits for an answer.
  void share();
  return html`<section><button class="qz-btn" @click=${share}>Share</button></section>`;
};
