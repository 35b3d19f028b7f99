/*
 * Asks for the details of a template in a dialog, sends them and answers with who can see the
 * result. The fields write into one `template` object, which `send` reads when the button or Enter
 * is pressed. Error and busy state are shared by the body, the footer and `send`, and show up only
 * after `dialog.redraw()`. The promise gives `team` or `public` after a successful save and
 * `undefined` when the user cancels.
 */
import { html, nothing } from 'lit';
import { ref } from 'lit/directives/ref.js';
import { problemText } from '#common/problems.ts';
import { QZ_Global } from '#common/QZ_Global.ts';
import { inNextFrame } from '#common/utils/next-frame.ts';
import { dropDown } from '#common/widgets/controls.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import type { KeptAutomation } from '#contract/automations/calls.ts';
import { contentTypeOf } from '#contract/automations/catalogue.ts';
import { longest } from '#contract/automations/limits.ts';
import { sentenceText } from '#contract/automations/sentence.ts';
import { automationCall } from '#subjects/automations/call.ts';
import { valueIn } from './builder/view/value-in.ts';
import type { QZ_AutomationsController } from './QZ_AutomationsController.ts';

/** Asks what the template is called, who sees it and what it does; answers whether everybody does. */
export async function saveTemplate(page: QZ_AutomationsController, automation: KeptAutomation): Promise<'team' | 'public' | undefined> {
  const { catalogue, list } = page;
  // The list may not be there yet; then there are no categories and the template starts with an
  // empty one.
  const { categories = [] } = list?.templateIndex ?? {};
  const look = contentTypeOf(catalogue, automation)?.look ?? '';
  // A template starts out visible to the team only. Going public takes a choice that is drawn only
  // for users with the right to publish.
  const template = { name: automation.name, description: '', category: categories[0] ?? '', public: false };
  const site = new URL(QZ_Global.websiteURL()).host;
  let [error, isBusy] = ['', false];

  const send = async (dialog: Dialog<'team' | 'public'>) => {
    // The disabled button does not stop the Enter key, so this check keeps a second press from
    // saving twice.
    if (isBusy) return;
    const name = template.name.trim();
    if (!name) {
      error = 'Give the template a name.';
      return dialog.redraw();
    }
    [error, isBusy] = ['', true];
    dialog.redraw();
    try {
      const description = template.description.trim();
      // The order matters: the trimmed name and description come after the spread and replace the
      // typed ones. A look that starts with `thumb:` is sent as empty, any other as it is.
      const fields = { ...template, id: automation.id, name, description, look: look.startsWith('thumb:') ? '' : look };
      await automationCall('savetemplate', fields);
      dialog.close(template.public ? 'public' : 'team');
    } catch (problem) {
      // The dialog stays open after a failure and `template` keeps what was typed, so the user can
      // try again.
      [error, isBusy] = [problemText(problem), false];
      dialog.redraw();
    }
  };

  return openDialog<'team' | 'public'>({
    title: 'Save as template',
    width: 480,
    body: (dialog) => {
      // Typing needs no redraw, as the inputs hold their own text; the value is only noted for
      // `send`.
      const write = (key: 'name' | 'description') => (event: Event) => {
        template[key] = valueIn(event);
      };
      // The redraw is needed here, since the category, the hint and the pressed state of the
      // buttons depend on this choice.
      const choose = (isPublic: boolean) => () => {
        template.public = isPublic;
        dialog.redraw();
      };
      const press = (event: KeyboardEvent) => {
        // On buttons and selects Enter keeps its own meaning. It sends from the name and from the
        // description too, where it therefore adds no new line.
        if (event.key !== 'Enter' || (event.target as Element).matches('button, select')) return;
        event.preventDefault();
        void send(dialog);
      };
      const category = (value: string) => {
        template.category = value;
        dialog.redraw();
      };
      return html`<div class="automations-template" @keydown=${press}>
        <p class="qz-quiet">${sentenceText(automation, catalogue)}</p>
        ${
          list?.templateRights.publish
            ? html`<div class="qz-seg" role="group" aria-label="Who sees it"><button aria-pressed=${!template.public} @click=${choose(false)}>Your team</button><button aria-pressed=${template.public} @click=${choose(true)}>Everyone, on ${site}</button></div>`
            : nothing
        }
        <label class="qz-label">Name<span class="qz-field"><input autofocus maxlength=${longest.templateName} value=${automation.name} @input=${write('name')} ${ref(selectOnce)} /></span></label>
        <label class="qz-label">What it does${template.public ? '' : ' (optional)'}<textarea class="qz-field" rows="2" maxlength=${longest.description} @input=${write('description')}></textarea></label>
        ${template.public ? html`<label class="qz-label">Category${dropDown('Category', { value: template.category, write: category }, Object.fromEntries(categories.map((each) => [each, each])))}</label>` : nothing}
        <p class="qz-quiet">${
          template.public
            ? `It shows in every gallery and gets its own page on ${site}. What it reads and where it sends are picked again by whoever turns it on.`
            : 'Only people in your team see it, under Team. They sign in to their own apps and pick what to read when they turn it on.'
        }</p>
        ${error ? html`<p class="qz-error" role="alert">${error}</p>` : nothing}
      </div>`;
    },
    footer: (dialog) => html`<button class="qz-btn is-large" @click=${() => dialog.close()}>Cancel</button>
      <button class="qz-btn is-large is-main" ?disabled=${isBusy} @click=${() => send(dialog)}>${isBusy ? 'Saving…' : 'Save template'}</button>`,
  });
}

/**
 * Remembers the fields already selected without keeping them in memory once the dialog is gone.
 */
const selected = new WeakSet<Element>();

function selectOnce(field?: Element): void {
  // Lit calls a ref without an element when it lets go of one. A field seen before is skipped,
  // because selecting it again would let the next key wipe out what the user has typed.
  if (!field || selected.has(field)) return;
  selected.add(field);
  inNextFrame(() => (field as HTMLInputElement).select());
}
