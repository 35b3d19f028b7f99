import { expect, test } from 'vitest';
import selection, { describe } from './writers/selection.ts';

const note = (id: string, y: number, fc: string[]) => ({ id, t: 'QZ_Note2', x: 10, y, w: 100, h: 50, text: `<b>${id}</b>`, fc, g: '1' });
const layout = { c: [note('a', 0, ['#FFF8C4']), note('b', 60, ['#D5E3FE'])] };

test('changes name only what they change, and a new note stands below the others like the one that it follows', () => {
  expect([describe(layout.c, 'make a green'), describe(layout.c.slice(1), 'green')]).toEqual([['a (yellow)', 'b (blue)'], ['b']]);
  const changes = [
    { do: 'write', id: 1, text: '1 < 2' },
    { do: 'colour', id: 1, colour: 'green' },
    { do: 'add', after: 1, text: 'c' },
    { do: 'remove', id: 2 },
    { do: 'remove', id: 9 },
  ];
  const { generatedui } = selection.reply({ changes }, { asked: '', data: { layout } });
  expect(JSON.parse(String(generatedui))).toEqual({
    c: [
      { id: 'a', text: '1 &lt; 2', fc: ['#DEF7C4'], ft: 'solid' },
      { t: 'QZ_Note2', x: 10, y: 130, w: 100, h: 50, text: 'c', fc: ['#FFF8C4'] },
    ],
    removed: [{ id: 'b' }],
  });
});

test('a larger text has larger letters and room for them, anything else grows as a whole', () => {
  const box = { x: 0, y: 0, w: 100, h: 50 };
  const c = [
    { id: 'line', t: 'QZ_Text', ...box, wordsWidth: 100, text: 'Menu' },
    { id: 'paragraph', t: 'QZ_Text', ...box, fontSize: 20, text: 'Fresh' },
    { id: 'note', t: 'QZ_Note2', ...box, text: 'Bread' },
  ];
  const changes = c.map((_, index) => ({ do: 'size' as const, id: index + 1, size: 'larger' as const }));
  const { generatedui } = selection.reply({ changes }, { asked: '', data: { layout: { c } } });
  expect(JSON.parse(String(generatedui)).c).toEqual([
    { id: 'line', fontSize: 20, h: 70, w: 140, wordsWidth: 140 },
    { id: 'paragraph', fontSize: 28, h: 70 },
    { id: 'note', w: 140, h: 70 },
  ]);
});

test('on a section new notes go on in its rows', () => {
  const section = { id: 's', t: 'QZ_Section', x: 0, y: 0, w: 250, h: 200, text: 'Stop' };
  const c = [section, { id: 'a', t: 'QZ_Note2', x: 10, y: 40, w: 100, h: 50, text: 'a' }];
  const changes = [1, 2, 2].map((after) => ({ do: 'add' as const, after, text: 'more' }));
  const { generatedui } = selection.reply({ changes }, { asked: '', data: { layout: { c } } });
  expect(JSON.parse(String(generatedui)).c.map(({ t, x, y }: { t: string; x: number; y: number }) => [t, x, y])).toEqual([
    ['QZ_Note2', 130, 40],
    ['QZ_Note2', 10, 110],
    ['QZ_Note2', 130, 110],
  ]);
});

test('of a screen only what has words is written to, and its colours are those of the page', () => {
  const c = [
    { id: 'ground', t: 'QZ_Rectangle2', text: '', fc: ['#FFFFFF'] },
    { id: 'ok', t: 'QZ_Button2', text: 'Sign in', fc: ['#2563EB'], bc: ['#2563EB'], fontColor: '#FFFFFF' },
    { id: 'title', t: 'QZ_Text', text: 'Welcome', fontColor: '#1B2230' },
  ];
  expect(describe(c, 'in German')).toEqual(['[rectangle without words]', 'Sign in', 'Welcome']);
  const changes = [
    { do: 'write' as const, id: 1, text: 'Rechteck' },
    { do: 'write' as const, id: 2, text: 'Anmelden (weiß)' },
    { do: 'colour' as const, id: 2, colour: 'yellow' as const },
    { do: 'colour' as const, id: 3, colour: 'green' as const },
  ];
  const data = { layout: { c }, pageColors: ['#E0F5E9', '#0B7A5C'] };
  const { generatedui } = selection.reply({ changes }, { asked: '', data });
  expect(JSON.parse(String(generatedui)).c).toEqual([
    { id: 'ok', text: 'Anmelden', fc: ['#F5C542'], ft: 'solid', bc: ['#F5C542'], fontColor: expect.not.stringMatching(/^#fff/i) },
    { id: 'title', fontColor: '#0B7A5C' },
  ]);
});

test.each([
  ['Make the buttons green', ['ok']],
  ['mach die Überschrift grün', ['title']],
  ['all of it green', ['ground', 'ok', 'title']],
])('“%s” paints only what it names', (prompt, painted) => {
  const c = [
    { id: 'ground', t: 'QZ_Rectangle2' },
    { id: 'ok', t: 'QZ_Button2', text: 'Sign in' },
    { id: 'title', t: 'QZ_Text', text: 'Welcome' },
  ];
  const changes = c.map((_, index) => ({ do: 'colour' as const, id: index + 1, colour: 'green' as const }));
  const { generatedui } = selection.reply({ changes }, { asked: '', data: { layout: { c }, prompt } });
  expect(JSON.parse(String(generatedui)).c.map(({ id }: { id: string }) => id)).toEqual(painted);
});

test('blank notes are filled, and a change that reaches nothing is not called one', () => {
  const write = [{ do: 'write' as const, id: 1, text: 'More light' }];
  const answer = (t: string) => selection.reply({ changes: write }, { asked: '', data: { layout: { c: [{ id: 'a', t }] } } });
  expect(JSON.parse(String(answer('QZ_Note2').generatedui)).c).toEqual([{ id: 'a', text: 'More light' }]);
  expect(() => answer('QZ_Rectangle2')).toThrow('nothing here to change');
});
