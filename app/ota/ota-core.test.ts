/*
 * A single manifest is signed here with a fresh Ed25519 key pair, and the tests then alter it or
 * its key and look at the verdict of `verifyManifest`.
 */
import { generateKeyPairSync } from 'node:crypto';
import { expect, test } from 'vitest';
import { canonicalJSON, signManifest, verifyManifest } from './ota-core.ts';

const { privateKey, publicKey } = generateKeyPairSync('ed25519');
const pem = String(publicKey.export({ type: 'spki', format: 'pem' }));
const fields = { kind: 'code', version: '1.2', url: 'https://a.example/b', sha256: 'a'.repeat(64), size: 3, minShell: '1', images: '1' };
/**
 * The unlisted field `more` holds an array, a null and a non-ASCII letter, so the good verdict
 * below also covers nested values that no shape check looks at.
 */
const signed = signManifest({ ...fields, more: { b: [1, null], a: 'ä' } }, privateKey);

test.each([
  [{ kind: 'fonts', version: '' }, 'unknown kind "fonts"'],
  [{ version: '../1' }, 'bad version "../1"'],
  [{ url: 'file:///etc' }, 'bad url'],
  [{ sha256: 'A'.repeat(64) }, 'bad sha256'],
  [{ size: 1.5 }, 'bad size'],
  [{ signature: '' }, 'missing signature'],
  [{ hash: null }, 'bad hash'],
  [{ minShell: 1 }, 'code manifest has no minShell'],
  [{ images: undefined }, 'code manifest has no images version'],
  [{ size: 4 }, 'signature does not match'],
  [{ more: {} }, 'signature does not match'],
])('a manifest changed by %j is refused with %s', (change, error) => {
  // The old signature stays unless the change replaces it. A size of 1.5 fails on its form, while
  // 4 is well formed and therefore gets as far as the signature.
  expect(verifyManifest({ ...signed, ...change }, pem)).toEqual({ ok: false, error });
});

test('the order of members does not count, and without a usable key nothing verifies', () => {
  expect(canonicalJSON({ b: [{ d: 1, C: null }], a: '"' })).toBe('{"a":"\\"","b":[{"C":null,"d":1}]}');
  expect(verifyManifest(Object.fromEntries(Object.entries(signed).reverse()), pem)).toEqual({ ok: true });
  // `verifySignature` turns what is thrown over an unusable key into a verdict, so the caller gets
  // an error and no exception.
  for (const key of ['', 'no key'])
    expect(verifyManifest(signed, key)).toMatchObject({ error: expect.stringMatching(/^signature check failed: /) });
});
