import { Automations } from '../../automations/Automations.ts';
import type { Service } from '../../Service.ts';
import type { UserRow } from '../../store/Accounts.ts';
import { Teams } from './Teams.ts';

const pausedReason = 'Turn it on if you have made it: somebody else could have signed up with your address before.';

/**
 * Hands an account to the first who proves to own its address. Anybody may have signed up with it,
 * so every way in that was set up until now is closed, the password too. Answers the account as it is then.
 */
export function claimAccount(service: Service, user: UserRow): UserRow {
  if (user.isVerified) return user;
  const { accounts, database, mails } = service;
  const { username } = user;
  const owner = accounts.ownerOf(user);
  const hadTeamSignIn = database.transaction(() => {
    database.run("UPDATE users SET passwordHash = '' WHERE username = ?", username);
    // What a stranger has set up neither reads nor sends anything more in the owner's name.
    for (const table of ['identities', 'toolConfigurations', 'appConnections'])
      database.run(`DELETE FROM ${table} WHERE username = ?`, username);
    const running = database.all<{ id: string }>('SELECT id FROM automations WHERE username = ? AND active', username);
    for (const { id } of running) service.use(Automations).pause(id, pausedReason);
    accounts.revokeCredentials(username);
    // Only now: whoever was signed in until here does not hear what is shared with the address.
    accounts.markVerified(username);
    return owner === username && service.use(Teams).disconnect(user.company);
  });
  service.rooms.checkRights();
  const text = [
    'Your address is confirmed. Somebody else could have signed up with it, so the former password no longer holds and all earlier sign-ins, agents and connected apps have ended. Automations are off. "Forgot Password ?" sets a new one at any time.',
    hadTeamSignIn && "Your team's single sign-on and SCIM token were removed: set them up again in the account settings.",
    owner !== username && `This account belongs to the team of ${owner}, whose identity provider can sign in to it.`,
    'If you did not make this account yourself, look with whom its spaces and projects are shared.',
  ];
  mails.send({ to: username, subject: 'Your Quazel address is confirmed', text: text.filter(Boolean).join('\n\n') });
  return { ...user, isVerified: 1, passwordHash: '' };
}
