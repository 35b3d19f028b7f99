import { afterEach, expect, test, vi } from 'vitest';
import { QZ_Global } from '../QZ_Global.ts';
import { QZ_SvgIconData, QZ_SvgShapeData } from './artwork.ts';

afterEach(() => {
  vi.restoreAllMocks();
  globalThis.QZ_ISMAS = undefined;
});

const hosted = 'https://quazel.example/';
const local = 'http://localhost:1/';

test.each([
  { Kind: QZ_SvgIconData, n: 'a.svg', service: hosted, path: 'app/lattico/svg/pack/a.svg' },
  { Kind: QZ_SvgShapeData, n: 'a_qzdynamic.svg', service: hosted, path: 'app/lattico/shapes/pack/thumb/a_qzdynamic.svg' },
  { Kind: QZ_SvgShapeData, n: 'a_qzdynamic.svg', service: local, path: 'app/lattico/shapes/pack/a_qzdynamic.svg' },
  { Kind: QZ_SvgShapeData, n: 'a_qzdynamic.svg', service: local, isStore: true, path: 'images/library/shapes/pack/thumb/a_qzdynamic.svg' },
])('the picture of $n lies at $path', ({ Kind, n, service, isStore, path }) => {
  vi.spyOn(QZ_Global, 'serverURL').mockReturnValue(service);
  globalThis.QZ_ISMAS = isStore;
  const address = new Kind().cast({ n, svgIconPackType: 'pack' }).svgURL;
  expect(address.replace(/^https?:.*\/(?=app\/)/, '')).toBe(path);
});
