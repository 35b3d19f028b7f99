/*
 * Checks which address the library pictures get for three setups: the production service, a local
 * one and the store build.
 */
import { afterEach, expect, test } from 'vitest';
import { shared } from '../shell.ts';
import { QZ_SvgIconData, QZ_SvgShapeData } from './artwork.ts';

const { service: before } = shared;
// Both the shared service and the store flag are global, so without this reset a case would leak
// into later tests.
afterEach(() => {
  Object.assign(shared, { service: before });
  globalThis.QZ_ISMAS = undefined;
});

const hosted = { url: 'https://quazel.example/', hosts: { assets: 'https://assets.quazel.example/' } };
const local = { url: 'http://localhost:1/' };

test.each([
  { Kind: QZ_SvgIconData, n: 'a.svg', service: hosted, path: 'app/lattico/svg/pack/a.svg' },
  { Kind: QZ_SvgShapeData, n: 'a_qzdynamic.svg', service: hosted, path: 'app/lattico/shapes/pack/thumb/a_qzdynamic.svg' },
  { Kind: QZ_SvgShapeData, n: 'a_qzdynamic.svg', service: local, path: 'app/lattico/shapes/pack/a_qzdynamic.svg' },
  { Kind: QZ_SvgShapeData, n: 'a_qzdynamic.svg', service: local, isStore: true, path: 'images/library/shapes/pack/thumb/a_qzdynamic.svg' },
])('the picture of $n lies at $path', ({ Kind, n, service, isStore, path }) => {
  // The service decides what `isProduction` answers, so it must be in place before `svgURL` is
  // read.
  Object.assign(shared, { service });
  globalThis.QZ_ISMAS = isStore;
  const address = new Kind().cast({ n, svgIconPackType: 'pack' }).svgURL;
  // Cuts off the host up to "app/"; a store path has no scheme and stays whole.
  expect(address.replace(/^https?:.*\/(?=app\/)/, '')).toBe(path);
});
