import { Caller } from '../base/Caller.ts';
import { Refusal } from '../Refusal.ts';
import type { Service } from '../Service.ts';
import type { UserRow } from '../store/Accounts.ts';

/** An automation may do what its owner may at that moment. Nobody is signed in by it. */
export function ownerOf(service: Service, { username }: Pick<UserRow, 'username'>): Caller {
  return new Caller(service, service.accounts.find(username) as UserRow, { username, password: '' });
}

/** The owner of an automation, for a run. Refuses when that account was closed: nothing is read or sent in its name any more. */
export function activeOwnerOf(service: Service, row: Pick<UserRow, 'username'>): Caller {
  const owner = ownerOf(service, row);
  if (!owner.user.isActive) throw new Refusal('Its owner can no longer sign in.');
  return owner;
}
