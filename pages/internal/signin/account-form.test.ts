import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';

test('a refused form keeps what was typed, and a taken one says so in its place', async () => {
  document.body.innerHTML = `
    <form action="signup" data-done="Your account is ready."><label><input name="username" /></label><p role="alert"></p><button>Create</button></form>`;
  const answers = [new Response('Invalid E-mail address', { status: 422 }), new Response(null, { status: 204 })];
  const sent: string[] = [];
  vi.stubGlobal('fetch', async (_address: string, { body }: { body: URLSearchParams }) => {
    sent.push(String(body.get('username')));
    return answers.shift();
  });
  await import('./account-form.ts');

  await userEvent.keyboard('ada{Enter}');
  await expect.element(document.querySelector<HTMLElement>('[role=alert]')).toHaveTextContent('Invalid E-mail address');
  await userEvent.keyboard('@example.com{Enter}');
  await expect.element(document.querySelector('form')).toHaveTextContent(/^Your account is ready\.$/);
  expect(sent).toEqual(['ada', 'ada@example.com']);
  vi.unstubAllGlobals();
});
