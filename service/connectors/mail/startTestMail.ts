/*
 * Runs a real IMAP server and an SMTP server inside the test's reach, with one user and everything
 * on disk in one temporary folder. Dovecot takes the password from a file there, while the SMTP
 * callbacks read the shared `state`, so `setPassword` has to change both. The returned object lets
 * a test put letters in, look at what was sent, provoke refusals and renumber the mailbox. `close`
 * has to be called at the end, or the process and the folder stay behind.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { chmodSync, chownSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { type AddressInfo, connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { ImapFlow } from 'imapflow';
import PostalMime, { type Email } from 'postal-mime';
import { SMTPServer } from 'smtp-server';
import { findTestPort } from '../../findTestPort.ts';

/** Starts Dovecot with the mailbox of Ada, and a server that takes her mail, for tests. Both want `state.password`. */
export async function startTestMail() {
  const folder = mkdtempSync(join(tmpdir(), 'quazel-mail-'));
  // The SMTP callbacks read this anew each time, so a test can set `refuses` midway. Change the
  // password through `setPassword`, or Dovecot keeps the old one.
  const state = { password: 'secret', sent: [] as Email[], refuses: false };
  const user = 'ada@example.com';
  const port = await findTestPort();
  // Dovecot serves nobody's mail as root.
  const uid = process.getuid?.() === 0 ? 65534 : process.getuid?.();
  // Dovecot creates its files in here under this id, so it has to own the folder.
  if (process.getuid?.() === 0) chownSync(folder, 65534, 65534);
  // The parts of Dovecot run as users of their own, who have to reach the folder.
  chmodSync(folder, 0o755);
  const setPassword = (password: string) => {
    state.password = password;
    // The last path is the home of the user. With `maildir:~/mail` the letters lie in `ada/mail`,
    // where `renumber` looks for the index files.
    writeFileSync(join(folder, 'users'), `${user}:{PLAIN}${password}:${uid}:${uid}::${folder}/ada\n`, { mode: 0o644 });
  };
  setPassword(state.password);
  // The cache is off so that a new password counts at once, and the delay and penalty are off so
  // that tests with a wrong password do not wait.
  writeFileSync(
    join(folder, 'dovecot.conf'),
    `protocols = imap
listen = 127.0.0.1
base_dir = ${folder}/run
ssl = no
disable_plaintext_auth = no
log_path = ${folder}/log
mail_location = maildir:~/mail
first_valid_uid = 1
auth_cache_size = 0
auth_failure_delay = 0
service anvil {
  unix_listener anvil-auth-penalty {
    mode = 0
  }
}
passdb {
  driver = passwd-file
  args = ${folder}/users
}
userdb {
  driver = passwd-file
  args = ${folder}/users
}
service imap-login {
  inet_listener imap {
    port = ${port}
  }
  inet_listener imaps {
    port = 0
  }
}
`,
  );
  // -F keeps Dovecot in the foreground, so that the child is the process that `close` ends.
  const dovecot = spawn('dovecot', ['-F', '-c', join(folder, 'dovecot.conf')], { stdio: 'ignore' });
  while (!(await isOpen(port))) await setTimeout(20);

  const post = new SMTPServer({
    authOptional: false,
    allowInsecureAuth: true,
    onAuth: ({ username, password }, _, answer) =>
      username === user && password === state.password ? answer(null, { user }) : answer(new Error('Wrong password')),
    onRcptTo: (_, __, answer) => answer(state.refuses ? Object.assign(new Error('No such user'), { responseCode: 550 }) : null),
    onData: (stream, _, answer) =>
      void (async () => {
        // The letter is parsed and stored before the answer, so a test finds it in `sent` as soon
        // as sending has succeeded.
        state.sent.push(await PostalMime.parse(Buffer.concat(await stream.toArray())));
        answer();
      })(),
  });
  // Port 0 lets the system choose a free one, which can be read only once the server listens.
  await new Promise<void>((resolve) => post.listen(0, '127.0.0.1', resolve));

  /** Another client of the same mailbox. */
  const open = async <Answer>(work: (client: ImapFlow) => Promise<Answer>) => {
    const client = new ImapFlow({ host: '127.0.0.1', port, secure: false, logger: false, auth: { user, pass: state.password } });
    await client.connect();
    try {
      return await work(client);
    } finally {
      await client.logout();
    }
  };
  const smtp = `127.0.0.1:${(post.server.address() as AddressInfo).port}`;
  // The password in `signIn` is the one at the start; it does not follow `setPassword`.
  return {
    state,
    setPassword,
    open,
    signIn: { address: user, password: state.password, imap: `127.0.0.1:${port}`, smtp },
    // Give `id` without angle brackets, as they are added here. The folder has to exist.
    put: (
      subject: string,
      text: string,
      { folder = 'INBOX', from = 'Eve <eve@acme.example>', id = `${crypto.randomUUID()}@acme.example` } = {},
    ) => open((client) => client.append(folder, `From: ${from}\r\nSubject: ${subject}\r\nMessage-ID: <${id}>\r\n\r\n${text}\r\n`)),
    /** Numbers all letters anew, as a server does that has lost its index. */
    renumber() {
      for (const file of ['dovecot-uidlist', 'dovecot-uidvalidity', 'dovecot.index', 'dovecot.index.log', 'dovecot.index.cache'])
        rmSync(join(folder, 'ada/mail', file), { force: true });
    },
    async close() {
      // Waits for the exit before the folder is removed, because Dovecot writes there until then.
      dovecot.kill();
      await once(dovecot, 'exit');
      await new Promise<void>((resolve) => post.close(resolve));
      rmSync(folder, { recursive: true, force: true });
    },
  };
}

/**
 * A refused connection resolves to false and does not reject, so that the loop at the start can
 * simply ask again.
 */
const isOpen = (port: number) =>
  new Promise<boolean>((resolve) => {
    const socket = connect(port, '127.0.0.1', () => resolve(socket.end() && true)).on('error', () => resolve(false));
  });
