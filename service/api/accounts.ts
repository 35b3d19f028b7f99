import type { FastifyInstance } from 'fastify';
import { Refusal } from '../Refusal.ts';
import type { Service } from '../Service.ts';

type Form = { Body: URLSearchParams };

/** What the sign-up page, the sign-in page's "Forgot Password ?" and the mailed link post. */
export function addAccountForms(server: FastifyInstance, { accounts }: Service): void {
  server.post<Form>('/signup', async ({ body }, reply) => {
    const username = read(body, 'username');
    if (!/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(username) || username.length > 254) throw new Refusal('Invalid E-mail address');
    const firstName = read(body, 'firstName');
    if (!firstName) throw new Refusal('First name is required');
    const lastName = read(body, 'lastName');
    if (Math.max(firstName.length, lastName.length) > 100) throw new Refusal('This name is too long');
    const password = readNewPassword(body);
    if (!(await accounts.signUp({ username, firstName, lastName, password }))) {
      throw new Refusal('There is an account with this email already: sign in, or ask for a new password there.');
    }
    return reply.code(204).send();
  });

  server.post<Form>('/forgotPassword.jsp', async ({ body, headers }, reply) => {
    const wasSent = accounts.requestReset(read(body, 'uname'), `http://${headers.host}/password`);
    return reply.type('text/plain').send(wasSent ? 'success' : 'fail');
  });

  server.post<Form>('/password', async ({ body }, reply) => {
    if (!(await accounts.resetPassword(read(body, 'key'), readNewPassword(body)))) {
      throw new Refusal('This link was used or is older than one hour: ask for a new one on the sign-in page.');
    }
    return reply.code(204).send();
  });

  /** Ends the sign-in that the posted credential comes from; the user's other ones go on. */
  server.post<Form & { Querystring: { logout?: string } }>('/checkFirstLogin.jsp', async ({ body, query }, reply) => {
    if (query.logout === 'yes') accounts.signOut({ username: read(body, 'username'), password: read(body, 'password') });
    return reply.code(204).send();
  });
}

const read = (form: URLSearchParams, name: string) => form.get(name)?.trim() ?? '';

function readNewPassword(form: URLSearchParams): string {
  const password = form.get('password') ?? '';
  if (password.length < 8) throw new Refusal('A password needs at least 8 characters');
  if (password.length > 1000) throw new Refusal('This password is too long');
  return password;
}
