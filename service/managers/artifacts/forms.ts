/**
 * Runs at the top of every application, whose frame may send no forms: there the browser tells nobody of a submit. So this raises the event
 * where the browser would have, after the same checks. It is sent as text, so it uses nothing from outside itself.
 */
export function raiseSubmits(): void {
  type Submitter = HTMLButtonElement | HTMLInputElement;
  const submitters = 'button:not([type=button i], [type=reset i]), input:is([type=submit i], [type=image i])';
  const others = ['checkbox', 'radio', 'button', 'reset', 'file', 'color', 'range', 'hidden'].map((type) => `[type=${type} i]`);
  /** The fields in which Enter submits a form. */
  const line = `input:not(${others})`;

  const submit = (form: HTMLFormElement | null, submitter: Submitter | null) => {
    if (!form?.isConnected || !(form.noValidate || submitter?.formNoValidate || form.reportValidity())) return;
    const isTaken = !form.dispatchEvent(new SubmitEvent('submit', { bubbles: true, cancelable: true, submitter }));
    const method = submitter?.getAttribute('formmethod') ?? form.getAttribute('method');
    if (!isTaken && method?.toLowerCase() === 'dialog') form.closest('dialog')?.close(submitter?.value);
  };
  /** Whatever the application does with an event comes first, also where it lets nobody else hear it. */
  const after = (event: Event, run: () => void) => void setTimeout(() => event.defaultPrevented || run());

  addEventListener(
    'click',
    (event) => {
      const button = (event.composedPath()[0] as Element | undefined)?.closest?.<Submitter>(submitters);
      if (button?.form && !button.disabled) after(event, () => submit(button.form, button));
    },
    true,
  );
  // A form with a submit button is left to the browser, which presses that.
  addEventListener(
    'keypress',
    (event) => {
      const { form } = event.target as HTMLInputElement;
      if (event.key !== 'Enter' || !form || !(event.target as Element).matches(line)) return;
      const fields = [...form.elements, ...form.querySelectorAll(submitters)];
      const isSole = fields.filter((field) => field.matches(line)).length === 1;
      if (isSole && !fields.some((field) => field.matches(submitters))) after(event, () => submit(form, null));
    },
    true,
  );
  HTMLFormElement.prototype.requestSubmit = function (submitter: HTMLElement | null = null) {
    submit(this, submitter as Submitter | null);
  };
}
