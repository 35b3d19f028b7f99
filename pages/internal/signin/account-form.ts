import { QZ_Global } from '#common/QZ_Global.ts';
import { startWindow } from '#common/start-window.ts';

/**
 * The pages that make an account, set a password and confirm an address have one form each: it stays as typed until the service has taken it.
 * As `dialog` forms outside of a dialog they send nothing by themselves, so the key in the address is not lost where this script comes late or
 * not at all.
 */
const form = document.querySelector('form') as HTMLFormElement;
const message = form.querySelector('[role="alert"]') as HTMLElement;
const button = form.querySelector('button') as HTMLButtonElement;
/** The user's own browser loads these pages too, from the service itself. */
const isInApplication = 'shellWindowId' in globalThis;

startWindow();
// The message has the look of all others, and its place.
form.noValidate = true;
// A user who writes already, before the page has loaded whole, stays in their field.
if (!form.contains(document.activeElement)) form.querySelector('input')?.focus();
for (const element of document.querySelectorAll<HTMLElement>('.in-application')) element.hidden = !isInApplication;
// The first account of this computer: nobody else has to know its owner by the whole name.
const isFirst = new URLSearchParams(location.search).has('first');
for (const element of document.querySelectorAll<HTMLElement>('.is-first')) element.hidden = !isFirst;
for (const element of document.querySelectorAll<HTMLElement>('.is-later')) element.hidden = isFirst;
const recovery = form.querySelector<HTMLInputElement>('[name="recovery"]');
if (recovery && new URLSearchParams(location.search).has('recovery')) {
  (recovery.parentElement as HTMLElement).hidden = recovery.disabled = false;
  recovery.focus();
}
if (isInApplication && form.querySelector('#new-file')) {
  void import('./offer-files.ts').then(({ offerFiles }) => offerFiles());
  void import('./leave-for-team.ts').then(({ leaveForTeam }) => leaveForTeam());
}

form.addEventListener('submit', async (event) => {
  event.preventDefault();
  const wrong = form.querySelector<HTMLInputElement>('input:invalid');
  say(wrong ? problemOf(wrong) : '', wrong);
  if (wrong) return;
  button.disabled = true;
  const { problem, next } = await send();
  if (!problem) {
    if (!next) await showRecoveryCode();
    return finish(next);
  }
  button.disabled = false;
  // The service names the field that it refuses, as "email" or "password".
  const names = (field: HTMLInputElement) => problem.toLowerCase().includes(nameOf(field).toLowerCase());
  say(problem, [...form.querySelectorAll('input')].filter((field) => !field.disabled && nameOf(field)).find(names));
});

const nameOf = ({ ariaLabel }: HTMLInputElement): string => ariaLabel?.split(',')[0] ?? '';

// Whoever has a slow line may have pressed Enter or the button before this script came. Half a key does no harm, unlike half a new password.
const hasPressed = document.activeElement?.matches('input:user-valid, button') && form.checkValidity();
if (hasPressed && form.matches('[action="/unlock"]')) form.requestSubmit();

/** A problem stands under its field, which has the focus, and any other one above the button. */
function say(problem: string, field?: HTMLInputElement | null): void {
  const label = field?.closest('label');
  if (label) label.after(message);
  else button.before(message);
  message.textContent = problem;
  for (const other of form.querySelectorAll('input')) other.ariaInvalid = other === field ? 'true' : null;
  field?.focus();
}

/** "Password is required", of a field whose label goes on about its length. */
function problemOf(field: HTMLInputElement): string {
  const { minLength, validity } = field;
  const name = nameOf(field);
  if (validity.valueMissing) return `${name} is required`;
  return validity.tooShort ? `${name} needs at least ${minLength} characters` : 'Invalid E-mail address';
}

/** Answers what is wrong, or else what is still to do, if anything. */
async function send(): Promise<{ problem: string; next: string }> {
  const fields = new URLSearchParams(location.search);
  for (const [name, value] of new FormData(form)) fields.set(name, String(value));
  try {
    const address = new URL(form.getAttribute('action') ?? '', isInApplication ? QZ_Global.serverURL() : location.href);
    const response = await fetch(address, { method: 'POST', body: fields });
    const answer = await response.text();
    return response.ok ? { problem: '', next: answer } : { problem: answer, next: '' };
  } catch {
    return { problem: 'The service does not answer. Try again.', next: '' };
  }
}

/** Shows the recovery code of a new account whose service sends no mail, until the user goes on. */
async function showRecoveryCode(): Promise<void> {
  const place = form.querySelector('output');
  if (!place) return;
  const address = new URL('recovery', isInApplication ? QZ_Global.serverURL() : location.href);
  const { username = '', password = '' } = Object.fromEntries(new FormData(form)) as Record<string, string>;
  const answer = await fetch(address, { method: 'POST', body: new URLSearchParams({ username, password }) }).catch(() => undefined);
  place.value = answer?.ok ? await answer.text() : '';
  if (!place.value) return;
  (form.querySelector('h1') as HTMLElement).textContent = 'Your recovery code';
  for (const element of form.querySelectorAll<HTMLElement>('label, .hint, .qz-login-foot')) element.hidden = true;
  for (const element of form.querySelectorAll<HTMLElement>('.is-code')) element.hidden = false;
  button.textContent = 'Continue';
  button.disabled = false;
  button.focus();
  await new Promise<void>((resolve) => {
    const goOn = (event: Event) => {
      event.preventDefault();
      event.stopImmediatePropagation();
      resolve();
    };
    form.addEventListener('submit', goOn, { once: true, capture: true });
  });
  button.disabled = true;
  for (const element of form.querySelectorAll('.is-code')) element.remove();
}

/** The application goes on signed in. Elsewhere the last sentence takes the place of the fields, and is read out. */
async function finish(next: string): Promise<void> {
  if (isInApplication && !next) return signIn();
  // The key of a link has opened what its address shows.
  if (!form.dataset.done && !next) return location.reload();
  for (const element of form.querySelectorAll('label, button, .qz-quiet')) element.remove();
  message.classList.remove('qz-error');
  // A user who comes from a team's service may not have told the application where that is.
  const place = location.protocol === 'https:' ? ` at ${location.host}.` : '.';
  message.textContent = next || (form.dataset.done ?? '').replace(/(?<=sign in)\.$/, place);
  if (next) return;
  const { heading, open } = form.dataset;
  const title = form.querySelector('h1');
  if (heading && title) title.textContent = heading;
  if (open)
    form.append(
      Object.assign(document.createElement('a'), { href: open, className: 'qz-btn is-main is-large', textContent: 'Open Quazel' }),
    );
}

async function signIn(): Promise<void> {
  const { username, password } = Object.fromEntries([...new URLSearchParams(location.search), ...new FormData(form)]) as Record<
    string,
    string
  >;
  const { QZ_Login } = await import('./QZ_Login.ts');
  const step = await new QZ_Login().checkLogin(username ?? '', password ?? '').catch(() => 'refused');
  if (step !== 'done') location.replace(`signin.html?${new URLSearchParams({ email: username ?? '' })}`);
}
