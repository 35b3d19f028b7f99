/*
 * Runs the brand kit calls against one started service over HTTP, then checks the plain functions
 * for merging, wording and choosing colours without it. Three accounts share that service: ada and
 * mate are in one team and on one project, and stranger is in neither. The tests run in order over
 * the same store. The one on refused files expects an empty kit folder, so those before it delete
 * the kits they save, while later ones leave theirs and look for their own by id or name.
 */
import fc from 'fast-check';
import { afterAll, expect, test } from 'vitest';
import type { BrandAction, BrandAnswers, BrandFields } from '#contract/brand-kit-calls.ts';
import { type BrandKit, brandInstructions, brandKitsPath, colorRoles } from '#contract/brand-kits.ts';
import type { QZ_ImageManager } from '#contract/managers/QZ_ImageManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { proofOf } from '#contract/remote-call.ts';
import { startTestService } from '../../startTestService.ts';
import { brandOf } from './brand-of.ts';
import { mergeKit } from './merge-kit.ts';

const service = await startTestService();
afterAll(() => service.close());
const [ada, mate, stranger] = (await Promise.all(['ada', 'mate', 'stranger'].map((name) => service.signUp(`${name}@example.com`)))) as [
  UserRecord,
  UserRecord,
  UserRecord,
];
/**
 * Stranger is left out of both the project and the team, so a refusal or an empty list for that
 * account shows that the project id alone opens nothing.
 */
const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager');
await projects.create(ada, { id: 'board', title: 'Board', projectType: 'uidrawing', drawingType: 'mindcove', data: '' });
await projects.addCollaborator(ada, 'board', mate.username, 'Editor');
service.addToTeam(ada, mate);

/**
 * The action fixes the types of both the fields and the answer, so a test that sends the wrong
 * fields for an action does not compile.
 */
async function call<Action extends BrandAction>(
  user: UserRecord,
  action: Action,
  fields: BrandFields<Action>,
): Promise<BrandAnswers[Action]> {
  const response = await fetch(new URL(brandKitsPath + action, service.url), {
    method: 'POST',
    headers: { 'Content-Type': 'application/json; charset=UTF-8', ...proofOf(user) },
    body: JSON.stringify(fields),
  });
  const answer = await response.json();
  // A refusal is known by `error` in the answer, not by the status. The other fields of the answer
  // are copied onto the thrown error, so a test can also check `field`, which names the input at
  // fault.
  if (answer.error) throw Object.assign(new Error(answer.error), answer);
  return answer;
}

/**
 * Its 40 by 20 is what the test on placing a logo expects back as width and height, though no size
 * is sent beside the file.
 */
const picture = `data:image/svg+xml;base64,${btoa('<svg xmlns="http://www.w3.org/2000/svg" width="40" height="20"/>')}`;
/**
 * The empty id asks for a new kit. To change a stored one, a test puts the id it was given in its
 * place.
 */
const plain = { id: '', name: 'Acme', colors: [{ name: 'Sea', hex: '#0a7ea4' }], headingFont: '', bodyFont: 'Lato', notes: '', logos: [] };
const named = async (user: UserRecord) => (await call(user, 'list', { projectid: 'board' })).kits.map(({ name }) => name);

test('a team shares its kits; only who looks after them changes one, and nobody else finds any', async () => {
  const { kit } = await call(ada, 'save', { kit: { ...plain, logos: [{ name: 'acme.svg', dataUrl: picture }] }, projectid: 'board' });
  expect(await call(mate, 'list', { projectid: 'board' })).toEqual({ kits: [{ ...kit, canEdit: false }], canManage: false });
  // Stranger names the same project and gets an empty list, not an error. `canManage` is true here
  // and false for mate, so seeing kits and managing them are separate matters.
  expect(await call(stranger, 'list', { projectid: 'board' })).toEqual({ kits: [], canManage: true });
  for (const other of [mate, stranger]) {
    // Both the overwriting and the deleting must fail without effect: the logo is fetched below,
    // and would be gone had either come through.
    await expect(call(other, 'save', { kit: { ...plain, id: kit.id }, projectid: 'board' })).rejects.toThrow();
    await expect(call(other, 'delete', { id: kit.id })).rejects.toThrow();
  }
  await expect(call(mate, 'save', { kit: plain, projectid: 'board' })).rejects.toThrow('You may not');
  // The address comes from the first answer, so the same function still asks for the logo after
  // its kit is deleted. Stranger gets 404, just what ada gets once it is gone.
  const status = async (user: UserRecord) => (await fetch(kit.logos[0]?.url ?? '', { headers: proofOf(user) })).status;
  expect([await status(mate), await status(stranger)]).toEqual([200, 404]);
  await call(ada, 'delete', { id: kit.id });
  expect([await named(ada), await status(ada)]).toEqual([[], 404]);
});

test('a vector logo is stored without what could run or lead outside, whoever sends it', async () => {
  // Each part that has to go carries the word evil or a name the pattern below looks for, beside
  // parts that must stay: a style with a local reference, a gradient, its use and escaped text.
  const drawing = `<?xml version="1.0"?><?xml-stylesheet href="https://evil.example/a.css"?><!DOCTYPE svg [<!ENTITY ns "x">]>
    <svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink" xmlns:ink="urn:ink" ink:tool="x" width="9" onload="evil()">
    <style><![CDATA[.a > b { fill: url(#sea) }]]></style><style>@import "https://evil.example/b.css";</style>
    <script>evil()</script><g xmlns="http://www.w3.org/1999/xhtml"><iframe src="https://evil.example"/><script>evil()</script></g>
    <foreignObject><b onclick="evil()">evil</b></foreignObject><a xlink:href="javascript:evil()"><set attributeName="href" to="javascript:evil()"/></a>
    <image href="https://evil.example/c.png"/><path style="fill: url( 'https://evil.example/d' )" class="a" d="M0 0h9"/>
    <linearGradient id="sea"/><use xlink:href="#sea"/><text>Tea &amp; &lt;Co&gt;</text></svg>`;
  const dataUrl = `data:image/svg+xml;base64,${btoa(drawing)}`;
  const { kit } = await call(ada, 'save', { kit: { ...plain, logos: [{ name: 'acme.svg', dataUrl }] } });
  const stored = await (await fetch(kit.logos[0]?.url ?? '', { headers: proofOf(ada) })).text();
  // The word boundary matters: `ink:tool` has to go, but `xlink:href` contains the same letters
  // and has to stay, and there no boundary comes before the i.
  expect(stored).not.toMatch(/evil|script|iframe|foreign|\bink:/i);
  // The CDATA section comes back as ordinary text, so its > is now written as an entity. The path
  // keeps its `d` although its style pointed outside.
  for (const part of ['.a &gt; b { fill: url(#sea) }', '<linearGradient id="sea"/>', '<use xlink:href="#sea"/>', 'd="M0 0h9"'])
    expect(stored).toContain(part);
  expect(stored).toContain('Tea &amp; &lt;Co&gt;');
  await call(ada, 'delete', { id: kit.id });
});

test('a logo comes into a project once, and again after it was deleted there', async () => {
  const { kit } = await call(ada, 'save', { kit: { ...plain, logos: [{ name: 'acme.svg', dataUrl: picture, dark: true }] } });
  const place = async (user: UserRecord) => {
    const { image } = await call(user, 'place', { kitId: kit.id, logoId: kit.logos[0]?.id ?? '', projectid: 'board' });
    return image;
  };
  const images = service.manager<QZ_ImageManager>('QZ_ImageManager', ada);
  const listed = async () => (await images.list(ada.company, 'board')).length;
  const image = await place(mate);
  expect(image).toMatchObject({ name: 'acme.svg', width: 40, height: 20, projectid: 'board' });
  // Ada places the logo that mate has placed already and gets the same image, so the project still
  // holds one.
  expect([(await place(ada)).id, await listed()]).toEqual([image.id, 1]);
  const address = new URL(`files/app/lattico/company/${ada.company}/projects/board/images/${image.id}`, service.url);
  const status = async () => (await fetch(address, { method: 'HEAD', headers: proofOf(ada) })).status;
  expect(await status()).toBe(200);
  await images.deleteImage(ada, ada.company, { id: image.id, name: '', projectid: 'board' });
  // A window asks so whether what it remembers is still there.
  expect(await status()).toBe(404);
  // The id is the one from before the deletion, so whatever still refers to that image finds it
  // again.
  expect([(await place(mate)).id, await listed()]).toEqual([image.id, 1]);
  await expect(place(stranger)).rejects.toThrow();
  // A member who may add no pictures gets one that is there already, and brings none.
  const held = await service.signUp('held@example.com');
  await projects.addCollaborator(ada, 'board', held.username, 'Editor', { canUploadImage: false });
  service.addToTeam(ada, held);
  expect((await place(held)).id).toBe(image.id);
  await images.deleteImage(ada, ada.company, { id: image.id, name: '', projectid: 'board' });
  // The right to add pictures counts only now that the project has no copy: the same call by the
  // same member succeeded while there was one.
  await expect(place(held)).rejects.toThrow('You may not');
  await place(mate);
  // The picture in the project is its own.
  await call(ada, 'delete', { id: kit.id });
  expect(await listed()).toBe(1);
});

test('what is no picture, is too large or has no name is refused, and nothing of it stays', async () => {
  const save = (fields: object) => call(ada, 'save', { kit: { ...plain, ...fields } });
  // The address claims a PNG whatever the text is, so the first refusal below must come from the
  // content.
  const file = (text: string) => ({ logos: [{ name: 'a.png', dataUrl: `data:image/png;base64,${btoa(text)}` }] });
  await expect(save(file('<html></html>'))).rejects.toThrow('no picture');
  // This is 5,242,881 bytes, one more than 5 MB. It is no picture either, so the message also
  // shows that the size is judged first.
  await expect(save(file('a'.repeat(5 * 2 ** 20 + 1)))).rejects.toThrow('That file is too big. Logos can be up to 5 MB.');
  await expect(save({ name: '  ' })).rejects.toMatchObject({ message: 'Give the kit a name.', field: 'name' });
  // Looks at the whole folder, not at one kit, so a kit left over from a test above would fail it
  // too.
  expect(service.inside.files.list('brandkits')).toEqual([]);
});

test('of two who save a kit at once, each keeps the logo that they have chosen', async () => {
  const { kit } = await call(ada, 'save', { kit: plain });
  const { id, canEdit: _, ...before } = kit;
  // Both saves start from a kit without logos, like two windows opened before either saved. The
  // second knows nothing of the first logo, and because `before` lacks it as well, its absence is
  // not taken for a removal.
  const withLogo = (name: string, dark: boolean) =>
    call(ada, 'save', { kit: { ...before, id, logos: [{ name, dataUrl: picture, dark }] }, before: { ...before, logos: [] } });
  await withLogo('light', false);
  const { kit: both } = await withLogo('dark', true);
  expect(both.logos.map(({ name }) => name)).toEqual(['light', 'dark']);
  const [main] = both.logos;
  // Stored logos go back by id, without their file. Here `before` lists both and the kit lacks the
  // first, which makes it a removal: light goes, dark stays.
  const kept = { ...before, id, logos: both.logos.map(({ id, dark }) => ({ id, dark })) };
  const removed = await call(ada, 'save', { kit: { ...kept, logos: kept.logos.slice(1) }, before: kept });
  expect(removed.kit.logos.map(({ name }) => name)).toEqual(['dark']);
  expect((await fetch(main?.url ?? '', { headers: proofOf(ada) })).status).toBe(404);
});

test('of two who bring logos in the same moment, none takes the file of the other away', async () => {
  const { kit } = await call(ada, 'save', { kit: plain });
  const { id, canEdit: _, ...before } = kit;
  // Each flag brings one logo, an icon for true and a dark one for false.
  const bring = (...icons: boolean[]) => {
    const logos = icons.map((icon) => ({ name: 'a', dataUrl: picture, dark: !icon, icon }));
    return call(ada, 'save', { kit: { ...before, id, logos }, before: { ...before, logos: [] } });
  };
  // Six saves at once bring seven files for two places, one icon and six dark logos. Two may
  // remain, and both must still be served: a save that clears away what it replaces must not take
  // a file that the kit now names.
  await Promise.all([bring(true, false), ...Array.from({ length: 5 }, () => bring(false))]);
  const [{ logos } = { logos: [] }] = (await call(ada, 'list', { projectid: 'board' })).kits.filter((each) => each.id === id);
  const found = await Promise.all(logos.map(async ({ url }) => (await fetch(url, { headers: proofOf(ada) })).status));
  expect([found, service.inside.files.list(`brandkits/${id}`).length]).toEqual([[200, 200], 2]);
});

test('a new kit whose answer was lost is sent again, and is there once', async () => {
  const newid = crypto.randomUUID();
  // The kit's own id stays empty and `newid` carries one chosen by the sender. Sending it again
  // therefore changes the kit that the first call made, and from another team it is refused.
  const send = (user: UserRecord, name: string) => call(user, 'save', { kit: { ...plain, name }, newid, projectid: 'board' });
  await send(ada, 'Sent');
  await send(ada, 'Sent again');
  expect((await named(ada)).filter((name) => name.startsWith('Sent'))).toEqual(['Sent again']);
  await expect(send(stranger, 'Taken')).rejects.toThrow('no longer there');
});

test('two people who change different things of a kit at once keep both', () => {
  const fields = ['name', 'headingFont', 'bodyFont', 'notes'] as const;
  const colors = ['#111111', '#222222', '#333333', '#444444'].map((hex, index) => ({ name: `${index}`, hex }));
  const before = { name: 'a', headingFont: 'b', bodyFont: 'c', notes: 'd', colors };
  type Kit = typeof before;
  // Twelve changes, each to one thing: four fields, then the name and the value of each of four
  // colours. The two writers get different values, #abcde1 and #abcde2, so a mix-up would show.
  const changes: ((kit: Kit, mark: string) => Kit)[] = [
    ...fields.map((field) => (kit: Kit, mark: string) => ({ ...kit, [field]: mark })),
    ...colors.flatMap((_, index) => [
      (kit: Kit, mark: string) => ({ ...kit, colors: kit.colors.map((color, at) => (at === index ? { ...color, name: mark } : color)) }),
      (kit: Kit, mark: string) => ({
        ...kit,
        colors: kit.colors.map((color, at) => (at === index ? { ...color, hex: `#abcde${mark === 'mine' ? 1 : 2}` } : color)),
      }),
    ]),
  ];
  const picks = fc.uniqueArray(fc.nat(changes.length - 1), { minLength: 2, maxLength: changes.length });
  fc.assert(
    fc.property(picks, fc.nat(), (chosen, cut) => {
      // Splits the picks between the two: with [0, 5, 9] and a cut of 7, `at` is 1, so mine is [0]
      // and theirs [5, 9]. Mine may be empty. No change falls to both, so the expected kit is
      // simply both sets applied.
      const at = cut % chosen.length;
      const apply = (kit: Kit, own: readonly number[], mark: string) => own.reduce((all, index) => changes[index]?.(all, mark) ?? all, kit);
      const [mine, theirs] = [chosen.slice(0, at), chosen.slice(at)];
      const merged = mergeKit(before, apply(before, mine, 'mine'), apply(before, theirs, 'theirs'));
      expect(merged).toEqual(apply(apply(before, theirs, 'theirs'), mine, 'mine'));
    }),
  );
});

test('colours that one adds, removes or moves stay so beside what the other changes', () => {
  // Each letter stands for one colour: a becomes the name a with the value #aaa, and an empty text
  // gives no colours.
  const kit = (text: string) => ({
    name: '',
    headingFont: '',
    bodyFont: '',
    notes: '',
    colors: text.split('').map((name) => ({ name, hex: `#${name.repeat(3)}` })),
  });
  const merge = (before: string, written: string, present: string) =>
    mergeKit(kit(before), kit(written), kit(present))
      .colors.map(({ name }) => name)
      .join('');
  // In the fourth row the writer has moved c to the front, so the written order leads and the d of
  // the other is appended: cabd. In the last row both add the same colour, and it is kept once.
  for (const [before, written, present, expected] of [
    ['abc', 'abcd', 'abce', 'abced'],
    ['abc', 'ac', 'abcd', 'acd'],
    ['abc', 'abcd', 'ac', 'acd'],
    ['abc', 'cab', 'abcd', 'cabd'],
    ['abc', 'abc', 'bca', 'bca'],
    ['', 'a', 'a', 'a'],
  ] as const)
    expect([before, merge(before, written, present)]).toEqual([before, expected]);
});

test('what the AI reads of a kit, and the roles of its colours', () => {
  const kit = {
    ...plain,
    colors: [...plain.colors, { name: '', hex: '#fff' }],
    headingFont: 'Lora',
    notes: 'Short.\nWarm.',
  } as unknown as BrandKit;
  // A colour without a name is given by its value alone, and the notes come last with their own
  // line break.
  expect(brandInstructions(kit)).toBe(
    [
      'Use the brand Acme. Its colours, fonts and logo take priority over any other visual direction; other instructions decide the content and structure.',
      'Brand colours, most important first: Sea #0a7ea4, #fff.',
      'Heading font: Lora.',
      'Body font: Lato.',
      'Short.\nWarm.',
    ].join('\n'),
  );
  // Folds six roles into four entries: a pair that should be equal gives its value, and false if
  // it is not, which then fails the comparison.
  const roles = (...colors: string[]) => {
    const { bg, surface, ink, muted, accent, accent2 } = colorRoles(colors);
    return [bg === surface && bg, ink === muted && ink, accent, accent2];
  };
  expect(roles()).toEqual(['#ffffff', '#1d2939', '#1d2939', '#1d2939']);
  expect(roles('#f00')).toEqual(['#ffffff', '#1d2939', '#f00', '#f00']);
  // Black and a light grey fill ink and background, and with no other colour both accents take the
  // black too.
  expect(roles('#000000', '#eeeeee')).toEqual(['#eeeeee', '#000000', '#000000', '#000000']);
  expect(roles('#ffffff', '#ff0000', '#ffffff', '#000000')).toEqual(['#ffffff', '#000000', '#ff0000', '#ff0000']);
});

test('an agent that knows no kits has the colours that come with the request', () => {
  const look = { colors: [{ name: '', hex: '#7a1f5cff' }], headingFont: 'Inter', bodyFont: '', notes: 'Warm.' };
  const data = { reqid: '', prompt: 'Rain', brandKit: { id: 'acme', name: 'Acme', instructions: 'All of it', look } };
  // `desk` makes brandOf take the look sent with the request. There is no caller here, so turning
  // to the stored kits would throw.
  const asking = { desk: {}, data } as never;
  // A bar chart takes colours but no fonts, so Inter is dropped here and kept for the three below.
  // The value loses its last two digits because the colour is made opaque.
  expect(brandOf(asking, 'barchart')).toMatchObject({ colors: ['#7a1f5c'], headingFont: '', words: expect.stringContaining('Warm.') });
  for (const asked of ['screen', 'genwireframelite', 'gendesigner2'])
    expect(brandOf(asking, asked)).toMatchObject({ colors: ['#7a1f5c'], headingFont: 'Inter' });
});
