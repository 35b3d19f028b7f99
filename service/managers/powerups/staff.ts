import type { Caller } from '../../base/Caller.ts';
import { Refusal } from '../../Refusal.ts';
import { isStaff } from '../packs/Store.ts';
import { onlyStaff } from '../packs/store-calls.ts';

export function needStaff({ user }: Caller): void {
  if (!isStaff(user)) throw new Refusal(onlyStaff);
}
