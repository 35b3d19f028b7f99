import { html, render } from 'lit';
import { type IconName, icon } from '#common/icons.ts';
import { QZ_Authentication } from '#common/managers.ts';
import { QZ_Global } from '#common/QZ_Global.ts';
import { Unanswered } from '#common/remote.ts';
import { onShared, shared, shell } from '#common/shell.ts';
import { startWindow } from '#common/start-window.ts';
import { isValidEmailAddress } from '#common/utils/text.ts';
import { busyLine } from '#common/widgets/progress.ts';
import type { ProviderName } from '#contract/records/ProviderRecord.ts';
import { askAboutService, wordsOfMail } from '#subjects/account/about-service.ts';
import { newPasswordSubject, requestNewPassword } from '#subjects/account/request-new-password.ts';
import { wantedService } from '#subjects/workspaces/launch-links.ts';
import { offerFiles } from './offer-files.ts';
import { QZ_Login, type SignInStep } from './QZ_Login.ts';

/**
 * Opens as `signin.html?email=<last user>&because=<why the stored login does not do: refused, offline or code>`. With `again` it is framed by a
 * window whose user was signed out.
 */
const given = new URLSearchParams(location.search);
const login = new QZ_Login(given.has('again') ? given.get('email') : undefined);

const refusal = 'Authentication failed!. Check password';
const noAnswer = 'The service does not answer. Try again.';

const form = document.forms[0] as HTMLFormElement;
const steps = [...form.querySelectorAll('fieldset')];
const [passwordStep, ssoStep, codeStep, teamStep] = steps as [
  HTMLFieldSetElement,
  HTMLFieldSetElement,
  HTMLFieldSetElement,
  HTMLFieldSetElement,
];
const { username, password, ssoUsername, code, team } = form.elements as unknown as Record<
  'username' | 'password' | 'ssoUsername' | 'code' | 'team',
  HTMLInputElement
>;
const onClick = (selector: string, run: () => unknown) => document.querySelector(selector)?.addEventListener('click', run);

startWindow();
// A user who writes already, before the page has loaded whole, keeps their words and their field.
username.value ||= given.get('email') ?? '';
if (!form.contains(document.activeElement)) (username.value ? password : username).focus();
if (given.get('because') === 'refused') fail(password, refusal);
if (given.get('because') === 'offline') say(passwordStep, 'The service is out of reach. You can work on files until it is back.');
if (given.get('because') === 'code') void run(() => login.resume());

form.addEventListener('submit', (event) => {
  event.preventDefault();
  if (!isEmailGiven(username)) return;
  if (!password.value) return fail(password, 'Password is Required');
  void run(() => login.checkLogin(username.value, password.value));
});

onClick('#verify', () => {
  if (!code.value.trim()) return fail(code, 'OTP is required');
  void run(() => login.verifyOTP(code.value.trim()));
});

onClick('#forgot', async () => {
  if (!isEmailGiven(username)) return;
  const isSent = await requestNewPassword(username.value).catch(() => undefined);
  if (isSent === undefined) return fail(username, noAnswer);
  if (!isSent) return fail(username, 'Some error occurred, is this an registered E-mail?');
  // No mail leaves this computer: the window opens what it would have led to, where more is asked than to sit here.
  const mail = await shell.findOwnMail(username.value, newPasswordSubject);
  const link = /\?(recovery=&key=\S+)/.exec(mail?.text ?? '')?.[1];
  if (link) location.assign(`password.html?${link}&${new URLSearchParams({ username: username.value })}`);
  else {
    const sent = 'Check E-mail for resetting Password.  (If not received check Spam folder) ';
    say(passwordStep, await wordsOfMail(sent, username.value, newPasswordSubject));
  }
});

onClick('#again', () => {
  show(passwordStep);
  password.select();
});

onClick('#to-team', () => showTeam());
onClick('#go', () => (team.value.trim() ? goTo(team.value) : fail(team, 'The address is missing')));
onClick('#alone', () => goTo(''));
onClick('#back', () => show(passwordStep));
onClick('#sso', toggleSSOHandler);
onClick('#more', toggleSSOHandler);
for (const button of form.querySelectorAll<HTMLButtonElement>('[data-provider]:not(#sso)')) {
  const { provider, icon: name } = button.dataset as { provider: ProviderName; icon?: IconName };
  if (name) render(icon(name), button, { renderBefore: button.firstChild });
  button.addEventListener('click', () => signInWith(provider, button));
}
for (const [field, step] of [
  [ssoUsername, ssoStep],
  [code, codeStep],
  [team, teamStep],
] as const)
  field.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter') return;
    event.preventDefault();
    step.querySelector('button')?.click();
  });

if (given.has('again')) signInAgain();
else offerFiles();
void showProviders();
void showService();

/** Shows which service the user signs in to. A link from a team leads to its service, once the user has read which that is. */
async function showService(): Promise<void> {
  const host = new URL(QZ_Global.serverURL()).host;
  const isTeam = shared.service.isTeams === true;
  for (const element of form.querySelectorAll<HTMLElement>('.of-team')) element.hidden = !isTeam;
  for (const element of form.querySelectorAll<HTMLElement>('.of-computer')) element.hidden = isTeam;
  for (const element of form.querySelectorAll('.team-name')) element.textContent = host;
  const follow = () => wantedService() && showTeam(wantedService());
  onShared('launchLink', follow, new AbortController().signal);
  if (!follow() && given.has('team')) showTeam();
  if (isTeam && (await askAboutService())?.takesNewcomers === false) form.querySelector('#create')?.remove();
}

/** The window around this page goes on afterwards, or without. */
function signInAgain(): void {
  const leave = () => parent.postMessage({ cmd: 'signinlater' }, location.origin);
  (passwordStep.querySelector('h1') as HTMLElement).textContent = 'Sign in again';
  username.readOnly = true;
  form.classList.add('is-framed');
  for (const element of form.querySelectorAll('#create, .qz-login-foot')) element.remove();
  (form.querySelector('#later') as HTMLElement).hidden = false;
  onClick('#later', leave);
  addEventListener('keydown', ({ key }) => key === 'Escape' && leave());
}

function showTeam(address = ''): true {
  show(teamStep);
  team.value = address.replace('https://', '') || team.value;
  team.select();
  return true;
}

/** The other service knows nothing of this page, which comes anew. */
async function goTo(address: string): Promise<void> {
  say(teamStep, '');
  teamStep.disabled = true;
  const problem = await shell.useService(address).catch(({ message }: Error) => message);
  teamStep.disabled = false;
  if (problem) return fail(team, problem);
  // The link of an invitation makes the account first, in the browser.
  if (/\/join\?key=/.test(address)) await shell.openInSystemBrowser(address.replace(/^(?!https?:)/, 'https://'));
  location.replace(await shell.findStartPage());
}

/** Only what is set up. A service that cannot say has them all. */
async function showProviders(): Promise<void> {
  const names = await QZ_Authentication.listProviders().catch((error): ProviderName[] | undefined =>
    error instanceof Unanswered ? [] : undefined,
  );
  const buttons = [...passwordStep.querySelectorAll<HTMLElement>('.is-provider')];
  for (const button of buttons) button.hidden = names?.includes(button.dataset.provider as ProviderName) === false;
  const or = passwordStep.querySelector('.qz-or') as HTMLElement;
  or.hidden = buttons.every((button) => button.hidden);
}

function toggleSSOHandler(): void {
  const [step, from, to] = ssoStep.hidden ? [ssoStep, username, ssoUsername] : [passwordStep, ssoUsername, username];
  show(step);
  to.value = from.value;
  to.select();
}

/** The button gives way to a line that can cancel, for as long as the user is in the browser. */
async function signInWith(provider: ProviderName, button: HTMLButtonElement): Promise<void> {
  if (provider === 'sso' && !isEmailGiven(ssoUsername)) return;
  const step = provider === 'sso' ? ssoStep : passwordStep;
  const waiting = new AbortController();
  const line = Object.assign(document.createElement('div'), { className: 'waiting' });
  render(html`${busyLine('Signing In...')}<button type="button" class="qz-link" @click=${() => waiting.abort()}>Cancel</button>`, line);
  say(step, '');
  button.hidden = true;
  button.after(line);
  line.querySelector('button')?.focus();
  const hint = provider === 'sso' ? ssoUsername.value : '';
  const cancelled = new Promise<SignInStep>((resolve) => waiting.signal.addEventListener('abort', () => resolve('cancelled')));
  const next = await Promise.race([login.signInWith(provider, hint, waiting.signal), cancelled]).catch((error: Error) => error);
  if (next === 'done') return;

  line.remove();
  button.hidden = false;
  if (!form.contains(document.activeElement)) button.focus();
  if (next instanceof Error) say(step, reasonOf(next), true);
  if (next === 'refused') say(step, 'The service did not accept this sign-in.', true);
  if (next === 'code') void askForCode();
}

function isEmailGiven(field: HTMLInputElement): boolean {
  if (isValidEmailAddress(field.value)) return true;
  fail(field, field.value ? 'Invalid E-mail address' : 'Email is required');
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

  if (next === 'code') await askForCode();
  button.textContent = 'Sign In';
  if (next === 'code') return;
  step.disabled = false;
  if (next instanceof Error) return fail(field, reasonOf(next));
  show(passwordStep);
  if (next === 'refused') fail(password, refusal);
}

async function askForCode(): Promise<void> {
  const otherwise = await wordsOfMail('', login.otpUsername, 'Your Quazel login code', login.otpMail);
  show(codeStep);
  code.value = '';
  code.focus();
  (codeStep.querySelector('#code-reason') as HTMLElement).textContent = login.otpReason;
  (codeStep.querySelector('#code-sent') as HTMLElement).hidden = otherwise !== '';
  say(codeStep, otherwise);
}

function show(step: HTMLFieldSetElement): void {
  for (const other of steps) other.hidden = other.disabled = other !== step;
}

/** Shows the problem in the form and leads to the field that it is about. */
function fail(field: HTMLInputElement, problem: string): void {
  say(field.closest('fieldset') as HTMLFieldSetElement, problem, true);
  field.ariaInvalid = 'true';
  field.select();
}

/** The last sentence of a step; an invalid field is one only as long as its problem shows. */
function say(step: HTMLFieldSetElement, text: string, isProblem = false): void {
  for (const field of form.querySelectorAll('input')) field.ariaInvalid = null;
  Object.assign(step.querySelector('[role="alert"]') as HTMLElement, { textContent: text, className: isProblem ? 'is-problem' : '' });
}

function reasonOf(error: Error): string {
  return error instanceof Unanswered ? noAnswer : error.message;
}
