import { chooseFiles, openLaunchFile } from '../common/files/file-windows.ts';
import { QZ_Global } from '../common/QZ_Global.ts';
import { incompleteReply } from '../common/remote.ts';
import { startTheme } from '../common/theme.ts';
import { isValidEmailAddress } from '../common/utils/text.ts';
import { QZ_Login, type SignInStep } from './QZ_Login.ts';

/** Opens as `signin.html?email=<last user>&refused=true`, the latter when the stored login no longer holds. */
const given = new URLSearchParams(location.search);
const login = new QZ_Login();

const refusal = 'Authentication failed!. Check password';
const noAnswer = 'The service does not answer. Try again.';

const form = document.forms[0] as HTMLFormElement;
const [passwordStep, codeStep] = form.querySelectorAll('fieldset') as unknown as [HTMLFieldSetElement, HTMLFieldSetElement];
const { username, password, code } = form.elements as unknown as Record<'username' | 'password' | 'code', HTMLInputElement>;

startTheme(new AbortController().signal);
username.value = given.get('email') ?? '';
if (given.has('refused')) fail(password, refusal);
else (username.value ? password : username).focus();

form.addEventListener('submit', (event) => {
  event.preventDefault();
  if (!isEmailGiven()) return;
  if (!password.value) return fail(password, 'Password is Required');
  void run(() => login.checkLogin(username.value, password.value));
});

codeStep.querySelector('button')?.addEventListener('click', () => {
  if (!code.value.trim()) return fail(code, 'OTP is required');
  void run(() => login.verifyOTP(code.value.trim()));
});

document.querySelector('#forgot')?.addEventListener('click', async () => {
  if (!isEmailGiven()) return;
  say(passwordStep, 'Check E-mail for resetting Password. (If not received check Spam folder)');
  const answer = await requestNewPassword(username.value).catch(() => undefined);
  if (answer === undefined) fail(username, noAnswer);
  else if (answer !== 'success') fail(username, 'Some error occurred, is this an registered E-mail?');
});

// Files of this machine need no account.
globalThis.qz_main = { checkAppOpenedFromWire: openLaunchFile };
void openLaunchFile();
document.querySelector('#open-file')?.addEventListener('click', chooseFiles);
document.querySelector('#new-file')?.addEventListener('click', async () => {
  const { FileController } = await import('../common/files/FileController.ts');
  await new FileController(async () => {}).createNewFileHandler();
});

document.querySelector('#again')?.addEventListener('click', () => {
  show(passwordStep);
  password.select();
});

function isEmailGiven(): boolean {
  if (isValidEmailAddress(username.value)) return true;
  fail(username, username.value ? 'Invalid E-mail address' : 'Email is required');
  return false;
}

/** Nothing can be typed or sent twice until the service has answered; after a success the dashboard takes over. */
async function run(signIn: () => Promise<SignInStep>): Promise<void> {
  const [step, field] = codeStep.hidden ? [passwordStep, password] : [codeStep, code];
  const button = step.querySelector('.is-main') as HTMLButtonElement;
  say(step, '');
  step.disabled = true;
  button.textContent = 'Signing In...';
  const next = await signIn().catch((error: Error) => error);
  if (next === 'done') return;

  button.textContent = 'Sign In';
  step.disabled = false;
  if (next instanceof Error) return fail(field, next.message === incompleteReply ? noAnswer : next.message);
  show(next === 'code' ? codeStep : passwordStep);
  if (next === 'code') code.focus();
  else fail(password, refusal);
}

function show(step: HTMLFieldSetElement): void {
  for (const other of [passwordStep, codeStep]) other.hidden = other.disabled = other !== step;
}

/** Shows the problem in the form and leads to the field that it is about. */
function fail(field: HTMLInputElement, problem: string): void {
  say(field.closest('fieldset') as HTMLFieldSetElement, problem);
  field.ariaInvalid = 'true';
  field.select();
}

/** The last sentence of a step; an invalid field is one only as long as its problem shows. */
function say(step: HTMLFieldSetElement, text: string): void {
  for (const field of [username, password, code]) field.ariaInvalid = null;
  (step.querySelector('[role="alert"]') as HTMLElement).textContent = text;
}

async function requestNewPassword(uname: string): Promise<string> {
  const response = await fetch(`${QZ_Global.serverURL()}forgotPassword.jsp`, { method: 'POST', body: new URLSearchParams({ uname }) });
  return (await response.text()).trim();
}
