import { QZ_AccountManager } from '#common/managers.ts';
import { type Benchmark, elapsed } from './benchmark.ts';
import { signIn } from './support/sign-in.ts';

const { url, user } = await signIn();

/** A manager call, whose sender the service checks, against a bare request to the same server. */
export default {
  limit: 1.53,
  // Both ends still get faster for some ten pairs.
  pairs: 41,
  ours: () => elapsed(() => QZ_AccountManager.get2FA(user), 50),
  bare: () => elapsed(() => fetch(`${url}nothing`).then((response) => response.text()), 50),
} satisfies Benchmark;
