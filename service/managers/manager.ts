import type { Credentials } from '../../contract/records/UserRecord.ts';
import type { Service } from '../Service.ts';
import { Caller } from './Caller.ts';

type Answer<Result> = Result | Promise<Result>;

/** A call that anyone may make: it checks for itself what it is given. */
export interface OpenCall<Values extends unknown[], Result> {
  open(service: Service, ...values: Values): Answer<Result>;
}

export const open = <Values extends unknown[], Result>(call: OpenCall<Values, Result>['open']): OpenCall<Values, Result> => ({
  open: call,
});

/** The interface of a manager as the service implements it: the checked caller stands in place of the user argument. */
export type Implementation<Contract> = {
  [Name in keyof Contract]: Contract[Name] extends (...values: infer Values) => Promise<infer Result>
    ? OpenCall<Values, Result> | GuardedCall<Values, Result>
    : never;
};

type GuardedCall<Values, Result> = Values extends [infer User, ...infer Rest]
  ? User extends Credentials
    ? (caller: Caller, ...values: Rest) => Answer<Result>
    : never
  : never;

/** Without `open`, the first value must be a user whose credential holds. */
export function runCall(service: Service, call: unknown, values: unknown[]): unknown {
  if (typeof call !== 'function') return (call as OpenCall<unknown[], unknown>).open(service, ...values);
  const [user, ...rest] = values;
  return call(Caller.check(service, user), ...rest);
}
