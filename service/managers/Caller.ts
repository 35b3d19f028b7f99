import type { Credentials } from '../../contract/records/UserRecord.ts';
import { Refusal } from '../Refusal.ts';
import type { Service } from '../Service.ts';
import type { UserRow } from '../store/Accounts.ts';

/** The signed-in user of one call. */
export class Caller {
  private constructor(
    readonly service: Service,
    readonly user: UserRow,
  ) {}

  static check(service: Service, value: unknown): Caller {
    const user = isCredentials(value) && service.accounts.check(value);
    if (!user) throw new Refusal('Please sign in again.');
    return new Caller(service, user);
  }
}

const isCredentials = (value: unknown): value is Credentials =>
  typeof value === 'object' &&
  value !== null &&
  'username' in value &&
  typeof value.username === 'string' &&
  'password' in value &&
  typeof value.password === 'string';
