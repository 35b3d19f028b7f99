/*
 * Tests the work on a prototype page with one small page: replacing an element, reading the words,
 * adding a screen, exporting, placing pictures and a full change with a faked model. Several tests
 * compare strings with the original page, since an edit must leave the letters outside its target
 * untouched.
 */
import { strFromU8, unzipSync } from 'fflate';
import { expect, test } from 'vitest';
import type { z } from 'zod';
import { changePrototype } from './change-prototype.ts';
import { idsFor } from './design-prototype.ts';
import { exportPrototype } from './export-prototype.ts';
import { picturesIn, withPictures } from './frame-pictures.ts';
import { findElement, replace, screensIn, withNumbers, withScreen, wordsOfScreens } from './markup.ts';
import { finishedPage } from './page.ts';

/**
 * Its double spaces, single-quoted and bare attributes and unclosed list items would hardly
 * survive a parse and reprint, so a comparison with this page shows an edit that touched more than
 * its target.
 */
const page = withNumbers(`<!doctype html>
<html><head><title>Yoga</title><style>p > b { color: red }</style></head>
<body class="is-mobile">
<div data-screen="start" aria-label="Start"><p>Über  uns &amp; mehr<br>hier<button  data-nav='classes' class=a>See all</button></p><img alt="A mat"></div>
<div data-screen="classes" aria-label="Classes &lt;b&gt;"><ul><li>One<li>Two</ul>
<div class="chart" data-chart="bar" data-values="{&quot;labels&quot;:[&quot;Mon&quot;],&quot;datasets&quot;:[{&quot;data&quot;:[3]}]}"></div></div>
</body></html>`);
const button = /<button data-qzid="(\d+)"/.exec(page)?.[1] ?? '';

test.each([
  ['a whole element', '<button class="b">Join</button>', 'Join'],
  ['one with a page around it', '<!doctype html><html><body><button>Join</button></body></html>', 'Join'],
  ['a tag that was left open', '<button><b>Join', 'Join'],
  ['marks that are ours', '<button data-screen="classes" data-qzid="1">Join <i data-qzid="2">now</i></button>', 'Join now'],
])('a change of an element leaves every other letter of the page: %s', (_name, written, words) => {
  const old = findElement(page, { number: button });
  if (!old) throw new Error('There is no such element');
  const changed = replace(page, old, written);
  const now = findElement(changed, { number: button });
  expect(now?.html.replaceAll(/<[^>]*>/g, '')).toBe(words);
  // None of the replacements has this attribute, so it must have come over from the old element.
  expect(now?.html).toContain('data-nav="classes"');
  // Puts the old element back into the span of the new one; the result equals the page only if
  // nothing around it changed.
  expect(changed.slice(0, old.start) + old.html + changed.slice(now?.end)).toBe(page);
  // The fourth case brings numbers 1 and 2 of its own, which could clash with those in the page.
  const numbers = Array.from(changed.matchAll(/data-qzid="(\d+)"/g), ([, number]) => number);
  expect(new Set(numbers).size).toBe(numbers.length);
  expect(screensIn(changed).map(({ id }) => id)).toEqual(['start', 'classes']);
});

test('what the screens say is read in its order', () => {
  // Runs of spaces and the line break become one space, while the button and the list items are
  // set apart by commas.
  expect(wordsOfScreens(page)).toBe('Start: Über uns & mehr hier, See all\nClasses <b>: One, Two');
});

test('a new screen stands behind the others, under a name of its own', () => {
  // A taken name gets a suffix, ü becomes u, and a title without usable letters falls back to
  // screen. index gets a suffix though no screen has that id, as the export has an index.html of
  // its own.
  expect(idsFor(['Start', 'Über uns', '日本', 'index'], ['start'])).toEqual(['start-2', 'uber-uns', 'screen', 'index-2']);
  const more = withScreen(page, '<div data-screen="more">More</div>');
  expect(screensIn(more).map(({ id }) => id)).toEqual(['start', 'classes', 'more']);
  expect(more.replace(/\n<div data-qzid="\d+" data-screen="more">More<\/div>/, '')).toBe(page);
});

test('the code has a page for each screen, which lead to each other and need nothing of ours', async () => {
  const files = unzipSync(await exportPrototype(page, new Map([['mat.png', new Uint8Array(3)]])));
  // Two screens give three pages, as index.html stands beside start.html.
  expect(Object.keys(files).sort()).toEqual(['classes.html', 'index.html', 'pictures/mat.png', 'start.html', 'styles.css']);
  const [start = '', classes = ''] = ['index.html', 'classes.html'].map((name) => strFromU8(files[name] as Uint8Array));
  expect(start).toContain("location.href = 'classes.html'");
  expect(start + classes).not.toMatch(/data-(?:qzid|nav|screen)|qzp-/);
  expect(classes).toContain('<title>Classes &lt;b&gt; – Yoga</title>');
  expect(classes).toContain('<rect');
  expect(await finishedPage('<img alt="a" src="qzlib:x.png">', (id) => `at/${id}`)).toBe('<img alt="a" src="at/x.png">');
  expect(await finishedPage('<i data-icon="shopping cart"></i>', String)).toMatch(/^<i data-icon="shopping cart"><svg[\s\S]*<\/svg><\/i>$/);
});

test('pictures of wireframes stand where the prototype has room for them', () => {
  const address = '/files/app/lattico/company/c/projects/p/images/photo-1.png';
  const frame = {
    design: { c: [{ t: 'QZ_ImageComp', iid: 'placeholder-2', text: 'Our <b>team</b>' }] },
    wireframe: { nodes: [{ type: 'image', props: { src: address, alt: 'A red bike' } }], origin: 'http://localhost' },
  };
  const pictures = picturesIn(frame);
  expect(pictures).toEqual([
    { id: 'placeholder-2', l: 'Our team' },
    { id: 'photo-1.png', l: 'A red bike' },
  ]);
  // Red bike finds the picture described as A red bike, the image with an empty alt takes the
  // other one, and Logo stays without a source.
  expect(withPictures('<img alt="Red bike"><img alt=""><img alt="Logo">', pictures)).toBe(
    '<img src="qzlib:photo-1.png" alt="Red bike"><img src="qzlib:placeholder-2" alt=""><img alt="Logo">',
  );
});

test('a change of a prototype is done as it is answered', async () => {
  const [mat = '', list = ''] = [/<img data-qzid="(\d+)"/, /<ul data-qzid="(\d+)"/].map((tag) => tag.exec(page)?.[1]);
  const answer = {
    title: 'Yoga',
    colours: null,
    write: [{ element: Number(button), html: '<button data-nav="sign-up">Join</button>' }],
    remove: [Number(mat)],
    screens: [{ title: 'Sign up', html: '<h1>Welcome', opensFrom: [Number(list)] }],
    refuse: null,
  };
  // Plays the model. It first checks that the shape itself rejects an element number the page
  // lacks, then answers with the valid change.
  const fill = async (shape: z.ZodType) => {
    expect(shape.safeParse({ ...answer, remove: [999] }).error?.issues).toMatchObject([
      { message: expect.stringContaining('element 999') },
    ]);
    return shape.parse(answer);
  };
  const asking = { model: { fill }, data: { reqid: '', prompt: 'A way to join' }, signal: new AbortController().signal };
  const { page: after, title } = await changePrototype(asking as never, { page, title: 'Classes' } as never, { opensNew: false });
  expect(title).toBe('Yoga');
  expect(screensIn(after).map(({ id, title }) => [id, title])).toEqual([
    ['start', 'Start'],
    ['classes', 'Classes <b>'],
    ['sign-up', 'Sign up'],
  ]);
  expect(after).toMatch(/<button data-nav="sign-up" data-qzid="\d+">Join<\/button>/);
  // opensFrom names the list by its number, so the list now leads to the new screen, whose id
  // sign-up comes from its title.
  expect(after).toContain(`<ul data-nav="sign-up" data-qzid="${list}"`);
  expect(after).not.toContain('A mat');
  expect(after).toContain('Über  uns &amp; mehr');
});
