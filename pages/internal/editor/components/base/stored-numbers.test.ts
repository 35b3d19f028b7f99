import { beforeEach, expect, test } from 'vitest';
import { parseMarkup } from '../../model/saved/markup.ts';
import { openPanels } from '../../testing/panels-at-hand.ts';
import { kindNames, loadKind } from './kinds.ts';

beforeEach(openPanels);

/** The values with a text in the place of each number. */
const withText = (value: unknown, text: string): unknown => {
  if (typeof value === 'number') return text;
  if (Array.isArray(value)) return value.map((item) => withText(item, text));
  if (typeof value !== 'object' || !value) return value;
  return Object.fromEntries(Object.entries(value).map(([key, item]) => [key, withText(item, text)]));
};

const hasOddNumber = (value: unknown): boolean =>
  typeof value === 'number'
    ? !Number.isFinite(value)
    : typeof value === 'object' && value !== null && Object.values(value).some(hasOddNumber);

test.each(['NaN', 'Infinity', '-1e999'])('a stored "%s" is no number for any kind of component', async (text) => {
  const odd: string[] = [];
  for (const name of kindNames) {
    const { Component } = await loadKind(name);
    const written = new Component();
    for (const [key, first] of Object.entries(written.defaults)) written.e2xml.settings.properties[key] = withText(first, text);
    const read = new Component();
    const size = { w: text, h: text, x: text, angle: text };
    const attributes = Object.entries(size).map(([key, value]) => ` ${key}="${value}"`);
    const stored = written.e2xml
      .formXML()
      .replace(/ (?:w|h|x|angle)="[^"]*"/g, '')
      .replace('<component', `<component${attributes.join('')}`);
    read.e2xml.applySettings(parseMarkup(stored).firstElementChild as Element);
    for (const [key, value] of Object.entries(read.e2xml.settings.properties)) if (hasOddNumber(value)) odd.push(`${name} ${key}`);
  }
  expect(odd).toEqual([]);
});

test('a stored component is no larger than a window can draw', async () => {
  const { Component } = await loadKind('QZ_SketchButtonBar');
  const read = new Component();
  const stored = '<component type="QZ_SketchButtonBar" eid="a" cid="a" w="1e12" h="40"><settings></settings></component>';
  read.e2xml.applySettings(parseMarkup(stored).firstElementChild as Element);
  expect([read.width, read.height]).toEqual([100_000, 40]);
});
