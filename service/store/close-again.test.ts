/*
 * Makes a backup, lets people leave afterwards, and checks what `closeAgain` changes in the copy.
 * What happens before `copyTo` is in the backup, what happens after it only in the data that is
 * replaced, so the order of the steps is the substance of the test. The results are read from the
 * copy itself, not through the service.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { Teams } from '../managers/identity/Teams.ts';
import { startTestService } from '../startTestService.ts';
import { closeAgain } from './close-again.ts';
import { openSqlite } from './sqlite.ts';

test('whoever was closed since a backup was made stays out when it comes back, and sign-ins that had ended do not begin anew', async () => {
  const copy = mkdtempSync(join(tmpdir(), 'quazel-copy-'));
  onTestFinished(() => rmSync(copy, { recursive: true }));
  const service = await startTestService();
  onTestFinished(() => service.close());
  const [ada, eve, ida] = [
    await service.signUp('ada@example.com'),
    await service.signUp('eve@example.com'),
    await service.signUp('ida@example.com'),
  ];
  const { accounts, database, spaces, rooms } = service.inside;
  // Stays active in the service: only the address given to `closeAgain`, in other capitals, closes
  // this account.
  await service.signUp('hal@example.com');
  const lost = await service.signUp('ada@example.com');
  const owner = accounts.find(ada.username);
  const space = owner && spaces.create(owner, { id: 'team', title: 'Team' });
  for (const address of ['frank@example.com', 'grace@example.com'])
    database.run("INSERT INTO invitations (spaceid, userid, type) VALUES (?, ?, 'Editor')", space?.id, address);
  const teams = service.inside.use(Teams);
  if (owner) teams.createToken(owner);
  await database.copyTo(join(copy, 'service.db'));

  accounts.signOut(lost);
  // A new token replaces the hash that the backup holds, so the old one must not work again.
  if (owner) teams.createToken(owner);
  // The backup knows Frank by his invitation alone. That is deleted, but the answer doesn't name
  // him, as there is no account to close.
  const frank = await service.signUp('frank@example.com');
  for (const { username } of [eve, frank]) {
    const user = accounts.find(username);
    if (user) await rooms.changeRights(() => accounts.setActive(user, false));
  }
  // An account missing from the newer data may have been renamed, so it is reported and stays
  // active, with its sign-in.
  await rooms.changeRights(() => database.run('DELETE FROM users WHERE username = ?', ida.username));

  expect(closeAgain(copy, ['HAL@example.com'], service.data)).toBe(
    `Closed, as they have left since the backup was made: eve@example.com, hal@example.com.
Deleted or renamed since, and there again: ida@example.com. "quazel close" ends those who have left.`,
  );
  const found = openSqlite(join(copy, 'service.db'));
  onTestFinished(() => found.close());
  const list = (sql: string) =>
    found
      .prepare(sql)
      .all()
      .flatMap((row) => Object.values(row as object));
  expect(list('SELECT username FROM users WHERE isActive ORDER BY username')).toEqual([ada.username, ida.username]);
  // Ada had two sign-ins in the backup. The one that was signed out since is gone, so she is
  // listed once.
  expect(list('SELECT username FROM credentials ORDER BY username')).toEqual([ada.username, ida.username]);
  expect(list('SELECT userid FROM invitations')).toEqual(['grace@example.com']);
  expect(list('SELECT id FROM companies WHERE scimHash IS NOT NULL')).toEqual([]);
});
