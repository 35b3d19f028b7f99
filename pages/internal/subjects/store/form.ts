import { html, nothing, type TemplateResult } from 'lit';
import { problemText } from '#common/problems.ts';
import { dropDown, type Property } from '#common/widgets/controls.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { alert } from '#common/widgets/questions.ts';
import { boardCategories, storeCategories } from '#contract/store.ts';

export interface StoreForm {
  title: string;
  action: string;
  /** What the button says while the deed is under way. */
  running?(): string;
  width?: number;
  fields(redraw: () => void): unknown;
  /** Buttons at the left of the footer. */
  tools?(close: () => void): unknown;
  /** What keeps it from being sent; the user reads it as an alert. */
  refusal?(): string | false;
  /** Rejects with what the user should read; the form then stays as it is. */
  run(): Promise<unknown>;
}

/** A dialog of several fields that stays until its deed is done. False when the user has left it. */
export async function openForm({ title, action, running, width = 420, fields, tools, refusal, run }: StoreForm): Promise<boolean> {
  let problem = '';
  let isRunning = false;
  const submit = async (dialog: Dialog<boolean>) => {
    const refused = refusal?.();
    if (refused) return alert(refused);
    [isRunning, problem] = [true, ''];
    dialog.redraw();
    try {
      await run();
      dialog.close(true);
    } catch (error) {
      [isRunning, problem] = [false, problemText(error)];
      dialog.redraw();
    }
  };
  const isDone = await openDialog<boolean>({
    title,
    width,
    body: (dialog) =>
      html`<div class="qz-form">${fields(() => dialog.redraw())}${problem ? html`<p class="qz-error" role="alert">${problem}</p>` : nothing}</div>`,
    footer: (dialog) => html`${tools?.(() => dialog.close())}<span class="qz-grow"></span>
      <button class="qz-btn is-large" @click=${() => dialog.close()}>Cancel</button>
      <button class="qz-btn is-large is-main" ?disabled=${isRunning} @click=${() => isRunning || submit(dialog)}>
        ${isRunning ? html`<i class="qz-spinner"></i>` : nothing}${(isRunning && running?.()) || action}
      </button>`,
  });
  return isDone ?? false;
}

/** A field of a form's values, for a control. */
export const formProperty = <Values, Name extends keyof Values>(
  values: Values,
  name: Name,
  redraw?: () => void,
): Property<Values[Name]> => ({
  value: values[name],
  write(value) {
    values[name] = value;
    redraw?.();
  },
});

/** A field of a form that asks before what is being written in it is given up: the values follow each letter. */
export const typedFieldOf = <Values, Name extends keyof Values>(
  ...field: Parameters<typeof formProperty<Values, Name>>
): Property<Values[Name]> => ({
  ...formProperty(...field),
  preview: formProperty(field[0], field[1]).write,
});

/** A list under its label. Its first entry, "none", stands for the empty value. */
export const listField = (label: string, { value, write }: Property<string>, none: string, options: object): TemplateResult =>
  html`<div class="qz-label">
    ${label}${dropDown<string>(label, { value: value || 'none', write: (chosen) => write(chosen === 'none' ? '' : chosen) }, { none, ...options })}
  </div>`;

export const typeField = (type: Property<string>, isOfBoard = false): TemplateResult =>
  listField('Type', type, 'Select Type...', {
    ...(type.value && { [type.value]: type.value }),
    ...(isOfBoard ? boardCategories : storeCategories),
  });
