import { expect, test } from 'vitest';
import { codeHostOf, embedHostOf, mayHaveCertificate, sandboxHostOf } from './embed-hosts.ts';
import { publicAddress } from './origins.ts';

test('only names that are in use may have a certificate, however many applications there are', () => {
  const parent = publicAddress?.hostname ?? 'localhost';
  const shared = new Set(Array.from({ length: 1000 }, (_, number) => [sandboxHostOf(`${number}`), codeHostOf(`${number}`)]).flat());
  if (publicAddress) expect([shared.size, [...shared].every(mayHaveCertificate)]).toEqual([32, true]);
  const names = [parent, embedHostOf('prototype'), `embed-0.${parent}`, `embed-${'0'.repeat(32)}.${parent}`, `www.${parent}`, `x${parent}`];
  expect(names.map(mayHaveCertificate)).toEqual([true, true, true, false, false, false]);
});
