/*
 * Runs the account form in a real browser against a stubbed fetch, through two problems found
 * before sending, one refusal by the service and one success.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';

test('a refused form keeps what was typed, and a taken one says so in its place', async () => {
  document.body.innerHTML = `
    <form action="signup" data-done="Your account is ready."><input name="firstName" aria-label="First name" /><label><input name="username" type="email" aria-label="Email" required /></label><p role="alert"></p><button>Create</button></form>`;
  // Taken in order: the first request that is sent gets the 422, the second the 204.
  const answers = [new Response('There is an account with this email already', { status: 422 }), new Response(null, { status: 204 })];
  const sent: string[] = [];
  vi.stubGlobal('fetch', async (_address: string, { body }: { body: URLSearchParams }) => {
    sent.push(String(body.get('username')));
    return answers.shift();
  });
  // The user writes already when the script arrives.
  document.querySelector<HTMLElement>('[name=username]')?.focus();
  // Imported only now, since the module looks up the form as it loads. The focus has to stay in
  // the email field, though the first name comes before it.
  await import('./account-form.ts');

  const problem = expect.element(document.querySelector<HTMLElement>('[role=alert]'));
  await userEvent.keyboard('{Enter}');
  await problem.toHaveTextContent('Email is required');
  await userEvent.keyboard('ada{Enter}');
  await problem.toHaveTextContent('Invalid E-mail address');
  expect(sent).toEqual([]);
  await userEvent.keyboard('@example.com{Enter}');
  await problem.toHaveTextContent('There is an account with this email already');
  // The message has moved from the form's end to right behind the label of the refused field.
  expect(document.querySelector('label:has([name=username][aria-invalid]) + [role=alert]')).not.toBeNull();
  await userEvent.keyboard('{Enter}');
  // The anchors also prove that the button, with its "Create", is gone.
  await expect.element(document.querySelector('form')).toHaveTextContent(/^Your account is ready\.$/);
  expect(sent).toEqual(['ada@example.com', 'ada@example.com']);
  vi.unstubAllGlobals();
});
