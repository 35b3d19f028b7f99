import './account-form.ts';
import type { AddressChangeRecord } from '#contract/records/UserRecord.ts';

/** The page that the link to a new address opens: who wants the address, and the password of that account. */
const form = document.querySelector('form') as HTMLFormElement;
const line = form.querySelector('#asker') as HTMLElement;

const answer = await fetch(`newaddress${location.search}`).catch(() => undefined);
if (answer?.ok) show(await answer.json());
else refuse((await answer?.text()) ?? 'The service does not answer. Load this page again.');

function show({ username, newUsername, name }: AddressChangeRecord): void {
  line.textContent = `${name} (${username}) wants to sign in with ${newUsername} from now on. If that is you, enter the password of that account. If not, close this page.`;
}

function refuse(reason: string): void {
  for (const element of form.querySelectorAll('label, button')) element.remove();
  line.textContent = reason;
}
