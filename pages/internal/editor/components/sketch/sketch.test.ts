/*
 * Tests the sketch twins in a live editor: stable ink, storage, panel controls and the choice of
 * kit. Most tests select components, change them through properties or panel controls, then
 * compare stored settings or the path data from `inkOf`. The cases that run over `names` cover
 * each registered kind with the sketch prefix, so a new twin is tested as soon as it is
 * registered.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { takeFidelityType } from '../../canvas/input/drawing.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { parseMarkup } from '../../model/saved/markup.ts';
import { nextFrame } from '../../testing/next-frame.ts';
import { changeSync, control, editor, openPanels, select, stored, type } from '../../testing/panels-at-hand.ts';
import { kindNames, loadKind } from '../base/kinds.ts';
import { twins } from '../base/twins.ts';

const names = kindNames.filter((name) => name.startsWith('QZ_Sketch'));

beforeEach(openPanels);

/**
 * Renders at once, then joins the `d` of the ink paths; the second selector reaches the chart
 * shapes, which stand in `data-part` groups. Colours are not part of the result, so only a change
 * of geometry shows.
 */
function inkOf(component: QZ_Component): string {
  const { element } = component;
  component.renderNow();
  return Array.from(element.querySelectorAll('.sketch-ink path, [data-part] path'), (path) => path.getAttribute('d')).join();
}

test.each(names)('%s has its seed from the start, and its wobble from nothing else', async (name) => {
  const twin = (await editor.newComponent(name)) as QZ_Component & { seed: number };
  expect(twin.seed).toBeGreaterThan(0);
  // A twin must not store these settings; `chartColors` is the one exception among names that end
  // in `Colors`.
  expect(Object.keys(stored(twin)).filter((key) => /Colors$|borderType|cssJson/.test(key) && key !== 'chartColors')).toEqual([]);
  // A twin without a fill type runs the loop once, with an empty name that assigns nothing.
  for (const fillType of 'fillType' in twin ? ['solid', 'hachure', 'zigzag', 'cross-hatch'] : ['']) {
    Object.assign(twin, fillType && { fillType });
    // The copy is rebuilt from the saved markup, so equal ink means that all the wobble depends on
    // is stored.
    const copy = new (await loadKind(name)).Component();
    copy.e2xml.applySettings(parseMarkup(twin.e2xml.formXML()).firstElementChild as Element);
    // A new outline colour must leave the strokes where they are.
    Object.assign(copy, 'borderColor' in copy && { borderColor: '#FF0000' });
    expect(inkOf(copy)).toBe(inkOf(twin));
  }
  const before = inkOf(twin);
  expect(inkOf(Object.assign(twin, { seed: 7 }))).not.toBe(before);
  // Sizes smaller than the usual paddings and insets must still give finite coordinates.
  for (const size of [0, 3]) expect(inkOf(Object.assign(twin, { width: size, height: size }))).not.toMatch(/NaN|Infinity/);
});

test.each(names)('%s has the sketch section in place of fill, border and theme', async (name) => {
  // `select` takes the name without its `QZ_` prefix.
  await select(name.slice(3), {});
  await expect.element(control('Roughness')).toBeVisible();
  for (const label of ['Fill type', 'Border style', 'Selected type', 'Header type']) expect(control(label).query()).toBeNull();
});

test('one that was stored without a seed gets the same one in every window, and tells nobody; a copy looks like it', async () => {
  const [one, other] = await select('SketchRectangle', {}, {});
  // The pattern has one group, so `$10` means group 1 followed by a literal 0: the seed is stored
  // as 0.
  const text = one.e2xml.formXML().replace(/(name="seed"[^>]*>)[^<]*/, '$10');
  for (const twin of [one, other]) twin?.e2xml.applySettings(parseMarkup(text).firstElementChild as Element);
  const before = inkOf(one);
  expect(inkOf(other as QZ_Component)).toBe(before);
  // The empty list demands that `changeSync` was not called: filling in a seed is no edit to pass
  // on.
  expect([stored(one), changeSync.mock.calls]).toMatchObject([{ seed: expect.toSatisfy((seed) => seed > 0) }, []]);
  // `penOf` turns to `cid` only when the seed is 0, so with a seed in place a new `cid` changes
  // nothing.
  expect(inkOf(Object.assign(one, { cid: 'copy' }))).toBe(before);
});

test.each(['SketchRectangle', 'Rectangle2'])(
  'the opacity of the fill of a %s counts, also when its colour has one of its own',
  async (kind) => {
    // The clean rectangle keeps its fill as a list of colours, the twin as a single one.
    const [box] = await select(kind, kind === 'Rectangle2' ? { fillColors: ['#FF000080', '#00FF00'] } : { fillColor: '#FF000080' });
    await type('Opacity', '30')();
    const { fillColor, fillColors, fillAlpha } = stored(box) as Record<string, unknown>;
    // Typing an opacity removes the alpha byte from the first colour and stores 30 as 0.3, so the
    // two do not multiply.
    expect([fillColor ?? fillColors, fillAlpha]).toEqual([fillColor ? '#FF0000' : ['#FF0000', '#00FF00'], 0.3]);
  },
);

test('an outline of 0 leaves the fill, whose alpha byte counts before its opacity', async () => {
  const [box] = await select('SketchImagePlaceholder', { borderWidth: 0, fillColor: '#FF000080', fillAlpha: 1 });
  const paths = [...box.element.querySelectorAll('path')].map((path) => getComputedStyle(path));
  expect(new Set(paths.map(({ stroke }) => stroke))).toEqual(new Set(['none']));
  // The byte 80 is 128 of 255, about 0.5, and wins over the `fillAlpha` of 1.
  expect(paths[0]?.fill).toMatch(/^rgba\(255, 0, 0, 0\.5/);
});

test('of a mixed selection each kit is edited by its own controls, several at once in one step', async () => {
  const [clean] = await select('Rectangle2', {});
  const sketched = await select('SketchGroupBox', { seed: 5 }, { seed: 6 });
  editor.selectItems([clean, ...sketched]);
  await nextFrame();
  const [cleanBefore, inkBefore] = [stored(clean), sketched.map(inkOf)];
  await control('Fill style').selectOptions('Zigzag');
  await type('Outline width', '0')();
  expect(sketched.map(stored)).toMatchObject(Array(2).fill({ fillType: 'zigzag', borderWidth: 0 }));
  expect(stored(clean)).toEqual(cleanBefore);
  expect(changeSync).toHaveBeenCalled();
  // This label belongs to the clean kit's control, so the twins keep their outline of 0.
  await type('Border width', '7')();
  expect(sketched.map(stored)).toMatchObject(Array(2).fill({ borderWidth: 0 }));
  // Three edits were made, and each counts as one undo step although two twins changed.
  for (let step = 0; step < 3; step++) QZ_ChangeManager.execUndo();
  expect(sketched.map(inkOf)).toEqual(inkBefore);
});

test('the sketchy kit places twins, and the clean kind where there is none', async () => {
  // Both sides of the twin table must be registered kinds, or placing one would fail.
  expect(kindNames).toEqual(expect.arrayContaining([...Object.keys(twins), ...Object.values(twins)]));
  const placed = () => ['QZ_Rectangle2', 'QZ_Text', 'QZ_Hotspot_html'].map((name) => editor.inFidelity(name));
  expect(placed()).toEqual(['QZ_Rectangle2', 'QZ_Text', 'QZ_Hotspot_html']);
  const { sectionSync } = Object.assign(qz_main.rtc ?? {}, { sectionSync: vi.fn() });
  editor.setFidelityType('sketch');
  expect(sectionSync).toHaveBeenCalledWith('fidelity', '<fidelity>sketch</fidelity>');
  // Only the rectangle has a twin here; the other two names come back unchanged.
  expect(placed()).toEqual(['QZ_SketchRectangle', 'QZ_Text', 'QZ_Hotspot_html']);
});

test('the sketchy kit writes by hand and draws paths so, but leaves code its font', async () => {
  const start = async (name: string) => {
    const { fontType, sketchy } = (await editor.newComponent(name)) as QZ_Component & { fontType?: string; sketchy?: boolean };
    return [fontType, sketchy];
  };
  const [clean, byHand] = ['sourcesanspro', 'architectsdaughter'];
  // Before the kit changes, a sketch twin already starts with the handwriting font, while plain
  // text does not.
  expect([await start('QZ_Text'), await start('QZ_SketchButton')]).toEqual([[clean], [byHand]].map(([font]) => [font, undefined]));
  takeFidelityType(editor, 'sketch');
  expect([await start('QZ_Text'), await start('QZ_ArrowPath')]).toEqual([
    [byHand, undefined],
    [byHand, true],
  ]);
  // Code keeps its monospaced font even with the sketch kit chosen.
  expect(await start('QZ_CodeBlock_ID')).toEqual(['JetBrains Mono', undefined]);
});
