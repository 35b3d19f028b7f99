import { expect, test } from 'vitest';
import { embedHostOf, mayHaveCertificate, sandboxHostOf } from './embed-hosts.ts';
import { publicAddress } from './origins.ts';

test('only names that are in use may have a certificate, however many applications there are', () => {
  const parent = publicAddress?.hostname ?? 'localhost';
  const shared = new Set(Array.from({ length: 1000 }, (_, number) => sandboxHostOf(`application ${number}`)));
  if (publicAddress) expect(shared.size).toBe(16);
  const names = [parent, embedHostOf('code'), `embed-0.${parent}`, `embed-${'0'.repeat(32)}.${parent}`, `www.${parent}`, `x${parent}`];
  expect(names.map(mayHaveCertificate)).toEqual([true, true, true, false, false, false]);
});
