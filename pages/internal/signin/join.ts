/*
 * Fills the invitation page from the record that the service gives for the key in the address.
 * Sending stays with account-form.ts, which reads the heading, closing sentence and link left in
 * the form's dataset once the service has accepted.
 */
import './account-form.ts';
import { serviceOf, toApplication } from '#contract/member-links.ts';
import type { InvitationRecord } from '#contract/records/SharingRecord.ts';

/** The page that the link of an invitation opens: who invites, to what, and which address. */
const form = document.querySelector('form') as HTMLFormElement;
const heading = form.querySelector('h1') as HTMLElement;
const line = form.querySelector('#invitation') as HTMLElement;

/**
 * A failed request becomes undefined and gets the fixed sentence below; a refusal shows the
 * service's own words.
 */
const answer = await fetch(`invitation${location.search}`).catch(() => undefined);
if (answer?.ok) show(await answer.json());
else refuse((await answer?.text()) ?? 'The service does not answer. Load this page again.');

function show({ sender, title, kind, id, role, userid, hasAccount, hasSeat }: InvitationRecord): void {
  heading.textContent = `${sender || 'Somebody'} invites you to “${title}”`;
  const way = hasAccount ? 'Enter the password of your account' : 'Make your account';
  line.textContent = `You join as ${role}${hasSeat ? ', and become a member of the team' : ''}. ${way} for ${userid}.`;
  if (hasAccount) {
    for (const field of form.querySelectorAll('[name$="Name"]')) field.closest('label')?.remove();
    const password = form.elements.namedItem('password') as HTMLInputElement;
    // The label matters beyond its looks: account-form.ts builds "Password is required" from it
    // and finds the refused field by it.
    Object.assign(password, { placeholder: 'Password', ariaLabel: 'Password', autocomplete: 'current-password' });
    password.focus();
  }
  form.dataset.heading = `You have joined “${title}”`;
  // Named here because account-form.ts adds the host only to a sentence that ends in "sign in.",
  // and this one ends in the user's address.
  const at = location.protocol === 'https:' ? ` at ${location.host}` : '';
  form.dataset.done = `Open Quazel, and sign in${at} as ${userid}.`;
  form.dataset.open = toApplication({ kind, id, hash: '', ...serviceOf(location) });
}

function refuse(reason: string): void {
  for (const element of form.querySelectorAll('label, button')) element.remove();
  line.textContent = reason;
}
