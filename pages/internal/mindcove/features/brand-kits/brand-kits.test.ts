/*
 * Checks the kit form, the library tab, the controller of the kits and their pure helpers without
 * a service: `fetch` is mocked where a test needs answers, and plain objects cast with `as never`
 * stand in for the board. The global `qz_main` is state that the tests share.
 * `vi.restoreAllMocks()` gives back the real `fetch` but leaves a stubbed global in place, so a
 * stub lasts until a later test sets another. Code that reads `qz_main` therefore depends on the
 * order of the tests, unless its test stubs its own.
 */
import { expect, test, vi } from 'vitest';
import type { OutputType } from '#contract/skills.ts';
import { appliedKit, brandFields } from './applied-kit.ts';
import { KitForm } from './KitForm.ts';
import { KitManager } from './KitManager.ts';
import { limitNote } from './limit-note.ts';
import { QZ_BrandKits } from './QZ_BrandKits.ts';
import { fontsOfSite } from './site-fonts.ts';

vi.stubGlobal('qz_main', {});

const manager = { redraw() {}, kits: { editor: { projectObj: { id: 'board' } } } } as never;
/**
 * The script is there so that a test can see it being stripped.
 */
const svg = (side: number) => `<svg xmlns="http://www.w3.org/2000/svg" width="${side}" height="9"><script>alert(1)</script></svg>`;
const file = (name: string, content = svg(9), type = 'image/svg+xml') => new File([content], name, { type });

test('a file goes to the logo that it was chosen for, and of two for one logo the last one stays', async () => {
  const form = new KitForm(manager);
  // Three million trailing spaces make the first file the slowest to read. It may well finish
  // after `main.svg`, yet the order of choosing decides, not the order of finishing.
  await Promise.all([
    form.addLogoFiles('main', [file('slow.svg', svg(9) + ' '.repeat(3e6))]),
    form.addLogoFiles('dark', [file('dark.svg')]),
    form.addLogoFiles('main', [file('main.svg')]),
  ]);
  expect([form.logos.main?.name, form.logos.dark?.name, form.logos.icon]).toEqual(['main.svg', 'dark.svg', undefined]);
  // What follows the comma of the data URL is the base64 of the picture that was kept.
  expect(atob(form.logos.main?.url.split(',')[1] ?? '')).not.toContain('script');
  // 5 * 2 ** 20 + 1 is 5,242,881 bytes, one more than 5 MB. Though chosen last, the refused file
  // must not push out `new.svg`.
  const large = file('large.png', ' '.repeat(5 * 2 ** 20 + 1), 'image/png');
  await Promise.all([form.addLogoFiles('main', [file('new.svg')]), form.addLogoFiles('main', [large])]);
  expect(form.logos.main?.name).toBe('new.svg');
  expect((form.draw() && JSON.stringify(form.draw().values)).includes('That file is too big. Logos can be up to 5 MB.')).toBe(true);
});

test('a site fills what is empty, and clearing it takes back only that', async () => {
  const dataUrl = `data:image/svg+xml;base64,${btoa(svg(9))}`;
  const brand = {
    name: 'Acme',
    voice: 'Warm.',
    colors: ['#111111', '#222222'],
    fonts: [],
    logo: { name: 'a.svg', dataUrl },
    logoIcon: { name: 'i.svg', dataUrl },
  };
  // The body of a response can be read only once, so each call gets a new one.
  vi.spyOn(globalThis, 'fetch').mockImplementation(async () => new Response(JSON.stringify(brand)));
  const form = new KitForm(manager);
  // These notes are there before the site is read, so its voice, "Warm.", must not replace them.
  Object.assign(form.values, { notes: 'Short.', site: 'https://acme.example/' });
  await form.readSite();
  expect(form.payload).toMatchObject({ name: 'Acme', notes: 'Short.', colors: [{ hex: '#111111' }, { hex: '#222222' }] });
  form.addColor();
  form.values.name = 'Acme & Sons';
  await form.addLogoFiles('main', [file('own.svg')]);
  form.clearSite();
  // The site brought two colours and `addColor` made a third. Clearing takes the two back and
  // leaves one. The name stays because it was edited after the reading.
  expect([form.siteState, form.values.name, form.values.notes, form.colors.length]).toEqual(['start', 'Acme & Sons', 'Short.', 1]);
  expect([form.logos.main?.name, form.logos.icon]).toEqual(['own.svg', undefined]);
  vi.restoreAllMocks();
});

test('a question goes with the kit that was chosen for it, also where its logo cannot be brought along', async () => {
  const plain = { colors: [], headingFont: '', bodyFont: '', notes: '', canEdit: false };
  const kit = { ...plain, id: 'acme', name: 'Acme', logos: [{ id: 'sign', name: 'sign.svg', url: '', dark: false }] };
  // Only the listing succeeds. Placing the logo is refused, which makes `decorateVekaQuery` build
  // the kit again without its logos.
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (address) =>
    String(address).endsWith('list')
      ? Response.json({ kits: [kit], canManage: false })
      : Response.json({ error: 'Full.' }, { status: 400 }),
  );
  vi.stubGlobal('qz_main', { rtc: { joins: [] } });
  const kits = new QZ_BrandKits({ rights: { mayUpload: true }, projectObj: { id: 'board' } } as never);
  await kits.load();
  const ask = () => kits.decorateVekaQuery({ prompt: 'Plan' });
  kits.answerWith('acme', undefined);
  expect(await ask()).toEqual({ prompt: 'Plan', brandKit: { id: 'acme', name: 'Acme', instructions: expect.stringContaining('Acme') } });
  // The first question has used up the answer, so this one falls back to the kit of the
  // conversation, and there is none.
  expect(await ask()).toEqual({ prompt: 'Plan' });
  vi.restoreAllMocks();
});

test('what is applied follows its kit through every change, and goes with it', async () => {
  vi.stubGlobal('qz_main', { rtc: { joins: [] } });
  const kits = new QZ_BrandKits({ rights: {} } as never);
  const kit = { id: 'acme', name: 'A', colors: [], logos: [], headingFont: '', bodyFont: '', notes: '', canEdit: true };
  kits.vekaKit = await kits.buildApplied(kit);
  // Neither change is awaited, so both builds run at once. The one for "B" finds that the list now
  // holds another object for this id and is dropped, whichever ends first.
  kits.keepKit({ ...kit, name: 'B' });
  kits.keepKit({ ...kit, name: 'C' });
  await expect.poll(() => kits.vekaKit?.name).toBe('C');
  kits.dropKit('acme');
  // No polling is needed: `syncApplied` reaches the removal before its first `await`.
  expect(kits.vekaKit).toBe(null);
});

test('the user’s own agent, which cannot look a kit up, hears what it is made of and where its logos lie', async () => {
  const plain = { headingFont: 'Inter', bodyFont: '', notes: 'Warm.', canEdit: true };
  const logos = [{ id: 'sign', name: 'sign.svg', url: '', dark: false }];
  const kit = { ...plain, id: 'acme', name: 'Acme', colors: [{ name: 'Plum', hex: '#7a1f5c' }], logos };
  const applied = await appliedKit(kit, async () => ({ id: 'placed', imageURL: 'https://files.example/placed' }) as never);
  vi.stubGlobal('qz_main', {});
  expect(Object(brandFields(applied).brandKit).look).toBeUndefined();
  // Only `brandKit` is searched, because the address does stand beside it, in `brandLogoUrl`.
  expect(JSON.stringify(brandFields(applied).brandKit)).not.toContain('files.example');
  vi.stubGlobal('qz_main', { editorController: { agentBridgeController: { isConnected: () => true } } });
  expect(brandFields(applied).brandKit).toMatchObject({
    instructions: expect.stringContaining('Brand logo image: https://files.example/placed. Wherever a logo appears'),
    look: { colors: kit.colors, headingFont: 'Inter', bodyFont: '', notes: 'Warm.' },
  });
});

test('a kit that a colleague has deleted before leaves the list', async () => {
  vi.stubGlobal('qz_main', { rtc: { joins: [] } });
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (address) =>
    String(address).endsWith('list')
      ? Response.json({ kits: [], canManage: true })
      : Response.json({ error: 'This brand kit is no longer there.' }, { status: 404 }),
  );
  const kits = new QZ_BrandKits({ rights: {} } as never);
  const kit = { id: 'acme', name: 'Acme', colors: [], logos: [], headingFont: '', bodyFont: '', notes: '', canEdit: true };
  kits.keepKit(kit);
  const library = new KitManager(kits, { applied: '' } as never, { viewed: 'acme' });
  library.openForm(kit);
  // Not awaited yet, since it waits for the click on the button below.
  const deleting = library.confirmDelete(kit);
  const button = () => Array.from(document.querySelectorAll('button')).find(({ textContent }) => textContent?.trim() === 'Delete kit');
  await expect.poll(button).toBeDefined();
  button()?.click();
  await deleting;
  // The 404 counts as deleted: the kit leaves the list, and its form and pane close.
  expect([kits.kits, library.form, library.pane]).toEqual([[], undefined, undefined]);
  vi.restoreAllMocks();
});

test('a kit that is saved after the library has closed is kept, and answers no question', async () => {
  const kit = { id: 'acme', name: 'Acme' };
  vi.spyOn(globalThis, 'fetch').mockImplementation(async () => new Response(JSON.stringify({ kit })));
  const [keepKit, pick] = [vi.fn(), vi.fn()];
  // The closed library has to come first. Both rounds share the mocks, and `pick` has no last call
  // only as long as nothing has called it.
  for (const isClosed of [true, false]) {
    const library = new KitManager({ keepKit, editor: {} } as never, { applied: '', pick } as never, { createsNew: true });
    const { form } = library;
    if (form) form.values.name = 'Acme';
    const saving = form?.saveForm();
    if (isClosed) library.closed();
    await saving;
    expect([keepKit.mock.lastCall, pick.mock.lastCall]).toEqual([[kit], isClosed ? undefined : ['acme']]);
  }
  vi.restoreAllMocks();
});

test('the fonts of a site are those that the directory has, without those of its code', () => {
  const directory = ['Open Sans', 'Fira Code', 'Lora'];
  // Spaces and case do not matter for a match, and the spelling of the directory is returned:
  // "OpenSans" gives "Open Sans". "Fira Code" is listed but is a font for code, and "Acme Grotesk"
  // is not listed.
  expect(fontsOfSite(['OpenSans', 'Fira Code', 'Acme Grotesk', 'lora'], directory)).toEqual(['Open Sans', 'Lora']);
});

test('what a pill says of the parts that are used', () => {
  const type = (label: string, ...brandUse: OutputType['brandUse']) => ({ label, brandUse }) as OutputType;
  const types = {
    chart: type('Chart', 'colours'),
    poll: type('Poll'),
    mood: type('Mood board', 'logo', 'colours', 'fonts'),
    note: type('Note', 'logo'),
  };
  expect(limitNote(['chart'], types)).toBe("Chart uses this kit's colours, voice and rules.");
  expect(limitNote(['poll'], types)).toBe("Poll uses this kit's voice and rules only.");
  // The unknown key is skipped, the first known type gives the label, and the parts of both are
  // joined: logo from the note, colours from the chart.
  expect(limitNote(['unknown', 'note', 'chart'], types)).toBe("Note uses this kit's colours, logo, voice and rules.");
  // A type that uses colours, logo and fonts leaves nothing to tell, and neither does a list
  // without a known type.
  expect([limitNote(['mood'], types), limitNote(['unknown'], types)]).toEqual([null, null]);
});
