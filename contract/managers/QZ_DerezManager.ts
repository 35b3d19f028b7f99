import type { ConnectedApp } from '../records/ProviderRecord.ts';
import { type Calls, call, user } from '../shapes.ts';

export const QZ_DerezManager = {
  /** What may use the user's account, the oldest first. */
  listConnectedApps: call({ user }).answers<ConnectedApp[]>(),
};
export type QZ_DerezManager = Calls<typeof QZ_DerezManager>;
