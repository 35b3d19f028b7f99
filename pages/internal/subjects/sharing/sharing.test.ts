import { render } from 'lit';
import { expect, onTestFinished, test, vi } from 'vitest';
import { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import { QZ_Project } from '#common/records/QZ_Project.ts';
import { shared } from '#common/shell.ts';
import { slugFault } from '#contract/records/SharingRecord.ts';
import { encodeValue } from '#contract/remote-call.ts';
import { fakeService } from '#editor/testing/fake-service.ts';
import { dayLabel } from '../space-settings/ActivityView.ts';
import { formEmbedCode } from './addresses.ts';
import { Invitations, parseInviteEmails } from './Invitations.ts';
import { Privacy } from './Privacy.ts';
import { ProjectLink } from './ProjectLink.ts';
import { SpaceLink } from './SpaceLink.ts';
import { panelWording } from './wording.ts';

// Both ends of the length are covered: 4 characters are too few, 200 still pass and 201 do not. A
// slug without a fault gives `undefined`, not an empty text.
test.each([
  ['abcd', 'short'],
  ['a_b-9', undefined],
  ['a b', 'characters'],
  ['plan.v2', 'characters'],
  ['a'.repeat(200), undefined],
  ['a'.repeat(201), 'long'],
])('the slug %s', (slug, fault) => expect(slugFault(slug)).toBe(fault));

test('only commas part addresses, and each counts once', () => {
  // The space between the last two addresses does not part them, so they stay one entry, and the
  // comma at the end adds no empty one.
  expect(parseInviteEmails(' B@x.org,a@x.org , b@X.org, c@x.org d@x.org,')).toEqual(['b@x.org', 'a@x.org', 'c@x.org d@x.org']);
});

test('a mistyped address stays in the field with the reason, and the others are invited', async () => {
  // Stands in for the request that invites, and records its arguments for the check below.
  const addCollaborator = vi.fn(async () => {});
  const members = { canAdmin: true, shared: { permissionType: 'Owner' }, find: () => undefined, addCollaborator };
  const team = { list: async () => {}, filter: () => [], IsExist: () => true };
  const root = document.createElement('div');
  // `invitations` is assigned one line further down, so this may run only after the constructor
  // has returned. Drawing inside the constructor would throw.
  const draw = () => void render(invitations.draw(), root);
  const invitations = new Invitations(members as never, team as never, Promise.resolve(), draw);
  draw();
  const field = root.querySelector('input') as HTMLInputElement;
  field.value = 'Ann@x.org, bob@x';
  // Setting `value` by script fires no event, so the panel learns of the text only through this
  // one.
  field.dispatchEvent(new Event('input'));
  field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }));
  // The field first holds both addresses. Once the invitations are through, only the one without a
  // full domain is left to correct.
  await expect.poll(() => field.value).toBe('bob@x');
  // Exactly one call: the address went out in small letters with the role Editor, and the mistyped
  // one was never sent.
  expect(addCollaborator.mock.calls).toEqual([['ann@x.org', 'Editor']]);
  await expect.poll(() => root.querySelector('[role="alert"]')?.textContent).toContain('Enter a valid email');
  // The announcement is looked for in the document, because `root` is not attached to it and would
  // not contain it.
  await expect.poll(() => document.querySelector('.qz-unseen[role="status"]')?.textContent).toBe('Invited ann@x.org');
});

test('the options of an embed follow its slug after a question mark', () => {
  // The service's address is shared by all tests of this module, so it is put back even when an
  // expectation below fails.
  const { url } = shared.service;
  onTestFinished(() => void Object.assign(shared.service, { url }));
  shared.service.url = 'https://quazel.example/';
  const board = { id: 'b1', publicURL: '', projectType: 'uidrawing', drawingType: 'mindcove', category: '' };
  // Width and height are no part of the bare address; `showPages` is the first option and
  // therefore follows a question mark, not an ampersand.
  expect(formEmbedCode(board, 'embedurl', { width: 1, height: 1, showPages: true })).toBe(
    'https://quazel.example/get/iembed/b1?showpages=true',
  );
});

test('an embed limits its zoom, and nothing typed leaves its attribute', () => {
  const board = { id: 'b1', publicURL: '', projectType: 'uidrawing', drawingType: 'mindcove', category: '' };
  // The width tries to close its attribute and to add an `onload`, and the zoom of 150 lies above
  // the limit.
  const code = formEmbedCode(board, 'code', { width: '" onload="x', height: 300, zoom: 150, showPages: false, pageId: 'a' });
  const frame = new DOMParser().parseFromString(code, 'text/html').querySelector('iframe');
  // The code is parsed as a browser would, so an attribute that broke out would appear in this
  // exact list.
  expect(frame?.getAttributeNames()).toEqual(['style', 'width', 'height', 'src', 'frameborder', 'scrolling', 'allowfullscreen']);
  // The zoom of 150 has become 100.
  expect(frame?.src).toMatch(/&pageid=a&zoom=100$/);
});

test('a private board moves before it gets a link whose contents its owner has chosen', async () => {
  vi.stubGlobal('qz_main', {});
  // Collects the move and the saving in the order in which they happen, which is what this test is
  // about.
  const steps: string[] = [];
  const answers: Record<string, unknown> = { getLinkContents: { comments: 0, hasDocument: false }, savePublicLink: 'success' };
  vi.stubGlobal('fetch', async (_address: string, { body }: { body: URLSearchParams }) => {
    // One request can carry several calls. Each has a field ending in `-methodName`, whose value
    // is the name of the method.
    const called = [...body].flatMap(([field, name]) => (field.endsWith('-methodName') ? name : []));
    steps.push(...called.filter((name) => name === 'savePublicLink'));
    // Answers go back in the order of the calls, each with its position as the id: the second call
    // gets `'1'`. A method without an entry in `answers` gets null.
    return new Response(encodeValue(called.map((name, id) => ({ id: String(id), result: answers[name] ?? null }))));
  });
  const root = document.createElement('div');
  document.body.append(root);
  onTestFinished(() => root.remove());
  // `board` and `links` are declared below; this works because the first drawing comes after both.
  const draw = () => void render(links.draw(board), root);
  const board = Object.assign(new QZ_Project(), { id: 'plans', drawingType: 'mindcove', projectType: 'uidrawing' });
  const links = new ProjectLink(panelWording, draw, () => [], new Privacy('Ada', async () => void steps.push('moved')));
  // Presses the first button whose text contains the name. If there is none, nothing happens, and
  // the next poll fails instead.
  const press = (name: string, within: ParentNode) =>
    [...within.querySelectorAll('button')].find(({ textContent }) => textContent?.includes(name))?.click();
  draw();
  root.querySelector<HTMLElement>('[role="switch"]')?.click();
  await expect.poll(() => document.querySelector('dialog')?.textContent).toContain('Choose address and key…');
  press('Choose address and key…', document);
  await expect.poll(() => root.textContent).toContain('Create link');
  const slug = root.querySelector('input[aria-label="URL slug"]') as HTMLInputElement;
  const typeSlug = (text: string) => {
    slug.value = text;
    slug.dispatchEvent(new Event('input'));
    press('Create link', root);
  };
  // Two characters are refused before anything is done: the board has not moved and no link was
  // saved.
  typeSlug('ab');
  await expect.poll(() => root.querySelector('[role="alert"]')?.textContent).toContain('minimum of 5');
  expect(steps).toEqual([]);
  typeSlug('plans');
  // The move has to come first. The reverse order would fail here, as the whole list is compared.
  await expect.poll(() => steps).toEqual(['moved', 'savePublicLink']);
});

test('the settings of a space list what can have a link, before the space has one: no power-up that visitors never see', async () => {
  vi.stubGlobal('qz_main', {});
  // `share` is false unless given, so of these three only the last has it.
  const powerup = (id: string, share = false) => ({ id, title: id, projectType: 'powerup', powerupId: id, share });
  const projects = [{ id: 'plans', title: 'Plans', projectType: 'uidrawing' }, powerup('open'), powerup('closed'), powerup('shared', true)];
  fakeService({
    getAtelionData: () => ({ projects, collaborators: [] }),
    listAllPowerups: () => ['open', 'closed', 'shared'].map((id) => ({ id, isPublic: id === 'open' })),
  });
  const root = document.createElement('div');
  const draw = () => void render(link.draw(), root);
  // Opens the list and has it shown although the space has no link yet.
  const link = Object.assign(new SpaceLink(new QZ_Atelion(), panelWording, panelWording, draw), { isExpanded: true, listsAlways: true });
  draw();
  // The link of one that was closed since can still be ended.
  const items = () => [...root.querySelectorAll('li [role="switch"]')].map(({ ariaLabel }) => ariaLabel);
  // `closed` is missing, being neither public nor shared. `shared` is not public either, but stays
  // because its own link exists.
  await expect.poll(items).toEqual(['Plans', 'open', 'shared']);
});

test('days are counted by the calendar, and another year is named', () => {
  // Months count from 0, so this is half past midnight on 2 January.
  const now = new Date(2026, 0, 2, 0, 30);
  // Only 40 minutes lie between the two times, yet midnight does too, so it is yesterday.
  expect(dayLabel(new Date(2026, 0, 1, 23, 50), now)).toBe('Yesterday');
  expect(dayLabel(new Date(2025, 11, 31), now)).toContain('2025');
});
