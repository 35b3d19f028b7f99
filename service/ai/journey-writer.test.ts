/*
 * Checks how a journey map gets its icons and how changed lines are written back into it. A map of
 * two stages serves all tests; it is read as lines, some of them are changed, and the result is
 * parsed again from `generatedtext`. The tests look both at what was changed and at what must stay
 * as it was.
 */
import { expect, test } from 'vitest';
import type { LineChange } from '#contract/ai/changes.ts';
import { changes, contentOf, type Journey, levelOf, readJourney } from '#contract/powerups/journey.ts';
import { journeyOf } from '#contract/powerups/journey-steps.ts';
import { changeLines } from './lines.ts';
import journey from './writers/journey.ts';

const lines = journey.changes;
// Narrows the union of change types, so that `lines.read` and `lines.write` below are typed; it
// also stops the whole run if the kind changes its way.
if (lines?.as !== 'lines') throw new Error('Its changes are lines');

const step = { does: 'Looks', meets: [{ label: 'Shopping cart' }], hinders: 'Rain', idea: 'A roof' };
const present = journeyOf([
  { ...step, stage: 'Find', feels: 0 },
  { ...step, stage: 'Buy', feels: 3 },
]);

test('each label gets the icon that fits it', async () => {
  const { generatedtext } = (await journey.finish?.({ generatedtext: JSON.stringify(present) })) ?? {};
  const map = readJourney(JSON.parse(String(generatedtext)));
  expect(Object.values(map.sections[1]?.items ?? {})[0]?.icons).toMatchObject([
    { icontype: 'default', iconurl: '/svg/default/shopping-cart.svg' },
  ]);
});

test('a change by the AI leaves every cell alone that it does not name, pictures too', () => {
  // The changes below work on the map itself, and `present` is shared with the other tests.
  const map = structuredClone(present);
  const [find, buy] = map.stages.map(({ id }) => id) as [string, string];
  const sectionId = changes.addsection(map, { section: { name: 'Photo', type: 'image' } });
  changes.setcell(map, { sectionId, stageId: buy, cell: { imgurl: 'shop.png' } });
  const read = lines.read(map);
  expect(read.lines.map(({ text }) => text).slice(0, 4)).toEqual([
    '# Find',
    'What they do: Looks',
    'What they meet: Shopping cart',
    'How it feels: Delighted',
  ]);
  const wishes: readonly LineChange[] = [
    { do: 'write', line: 4, text: 'How it feels: Unsure' },
    { do: 'write', line: 2, text: 'What they do: Walks / Looks' },
  ];
  const changed: Journey = JSON.parse(String(lines.write(changeLines(read, wishes), map).generatedtext));
  const [does, , feels] = changed.sections;
  expect(contentOf(does?.items[find])).toBe('<p>Walks</p><p>Looks</p>');
  expect(feels && levelOf(feels, feels.items[find])).toBe(2);
  expect(changed.sections.at(-1)?.items[buy]?.imgurl).toBe('shop.png');
  expect(changed.sections[0]?.items[buy]).toEqual(map.sections[0]?.items[buy]);
});

test.each([
  ['Einkaufswägelchen', 'shopping-cart'],
  ['Phone', 'phone'],
])('a label that becomes "%s" has the icon %s', async (label, icon) => {
  // The first `finish` gives "Shopping cart" its icon, so the label is changed on a map that
  // already has one. The German word, a small shopping cart, is expected to keep that icon, while
  // "Phone" must get another.
  const before = (await journey.finish?.({ generatedtext: JSON.stringify(present) })) ?? {};
  const map = JSON.parse(String(before.generatedtext));
  const { title, lines: told } = lines.read(map);
  // The spread keeps what each line stands for, so the new label reaches the old cell.
  const changed = told.map((line) => ({ ...line, text: line.text.replace('Shopping cart', label) }));
  const after = await journey.finish?.(lines.write({ title, lines: changed }, map));
  const [first] = Object.values(readJourney(JSON.parse(String(after?.generatedtext))).sections[1]?.items ?? {})[0]?.icons ?? [];
  expect(first).toMatchObject({ label, iconurl: `/svg/default/${icon}.svg` });
  expect(first).not.toHaveProperty('before');
});
