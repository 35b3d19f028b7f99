/*
 * Drives the skill library through its real dialogs, with a faked service behind it, and checks
 * the helpers for icons, stored settings and prompt hints directly. The library tests go through
 * openLibrary, which starts a pick and returns helpers that wait for buttons and fields by their
 * visible names, plus the recorded service calls. The pick stays pending until a skill is applied
 * or the dialog is given up, so a test presses its way there before it awaits the result. Promises
 * that a test resolves by hand put late answers in a fixed order.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { seenThroughService } from '#common/media/outside-picture.ts';
import { QZ_Global } from '#common/QZ_Global.ts';
import { setCookie } from '#common/utils/cookies.ts';
import { closeDialogs } from '#common/widgets/dialog.ts';
import type { SkillRecord } from '#contract/records/SkillRecord.ts';
import { skillIconAddress } from '#subjects/skills/icon-picture.ts';
import type { SkillDraft, SkillHost } from '#subjects/skills/SkillHost.ts';
import { pickSkill } from '#subjects/skills/SkillLibrary.ts';
import { readSettings, type Skill } from '#subjects/skills/skill.ts';
import { refuseIcon } from '#subjects/skills/skill-icon.ts';
import { PromptSkill, skillFields } from '../../components/base/prompt-skill.ts';
import { svgAddress } from '../../components/base/svg-file.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { fakeService } from '../../testing/fake-service.ts';

vi.stubGlobal('qz_main', {});

// In the first address images/library/ turns into app/lattico/; from the other two only the old
// host and /files/ go, and the rest of the path stays.
test.each([
  ['app://quazel/images/library/svg/default/home.svg', 'app/lattico/svg/default/home.svg'],
  ['http://old:1/files/app/lattico/illustrations/emoji/rocket.svg', 'app/lattico/illustrations/emoji/rocket.svg'],
  ['http://old:1/files/recipes/one', 'recipes/one'],
])('an icon that was chosen at %s is found where the service is now', (stored, path) => {
  expect(skillIconAddress(stored)).toBe(QZ_Global.getS3URL() + path);
});

test('an icon that lies elsewhere comes through the service: whoever has put it there would learn who looks', () => {
  // The path has a /files/ part like the stored addresses above, yet must not be taken for one of
  // the service's own.
  const elsewhere = 'https://example.com/files/logo.png';
  const shown = seenThroughService(elsewhere);
  expect([shown === elsewhere, skillIconAddress(elsewhere), svgAddress(elsewhere)]).toEqual([false, shown, shown]);
});

const rowOf = (id: string) => ({ id, name: `Skill ${id}`, description: '', submitter: 'ada', outputType: 'kanban' }) as SkillRecord;

/**
 * Both arguments are spread last, so a test replaces just the host members or service methods it
 * cares about.
 */
function openLibrary(host: Partial<SkillHost> = {}, methods: Record<string, (...values: never[]) => unknown> = {}) {
  const calls = fakeService({
    listAIPromptBoxTemplates: () => [rowOf('a'), rowOf('b')],
    getSkillOutputTypes: () => ({}),
    isRecipeAdmin: () => 'yes',
    // Within this template literal \n is a real line break, which plain JSON.parse refuses inside
    // a string. The settings therefore load only if the reader copes with that.
    getAIPromptBoxTemplateByID: (id: string) => ({ ...rowOf(id), configJson: `{"systemPrompt":"One\nTwo"}` }),
    saveAIPromptBoxTemplate: () => rowOf('new'),
    countSkillUse: () => null,
    ...methods,
  });
  // Set anew before each opening, as the same name goes in as tabCookie; otherwise the tab would
  // depend on what an earlier test left behind.
  setCookie('qzTestTab', 'mine');
  const picked = pickSkill({
    project: null,
    tabCookie: 'qzTestTab',
    iconMark: 'recipeicon',
    usualOutput: 'anything',
    hasReadSkills: false,
    writeDrafts: async () => [],
    pickIcon: () => {},
    saveFolder: async () => undefined,
    ...host,
  });
  // Dialogs are looked up in the whole document, so one left open would offer its buttons to the
  // next test.
  onTestFinished(() => closeDialogs());
  // Tries again until a button in an open dialog has exactly this label or trimmed text. With
  // several matches the first in document order wins, which matters when one dialog lies over
  // another.
  const find = (name: string) =>
    vi.waitFor(() => {
      const found = [...document.querySelectorAll<HTMLElement>('dialog[open] button')].find(
        (button) => button.ariaLabel === name || button.textContent?.trim() === name,
      );
      return found ?? Promise.reject(new Error(`No ${name}`));
    }, 30_000);
  const press = async (name: string) => (await find(name)).click();
  // Matches the beginning of the label, as more text may follow it. Only the first such label is
  // searched for its input.
  const field = (label: string) =>
    vi.waitFor(() => {
      const labels = [...document.querySelectorAll('dialog[open] label')].filter(({ textContent }) =>
        textContent?.trim().startsWith(label),
      );
      return labels[0]?.querySelector<HTMLInputElement>('input, textarea') ?? Promise.reject(new Error(`No ${label}`));
    }, 30_000);
  const write = async (label: string, text: string) => {
    const input = await field(label);
    input.focus();
    input.value = text;
    // Setting a value from code fires no events, so both are sent by hand for the form to notice
    // the text.
    for (const type of ['input', 'change']) input.dispatchEvent(new Event(type, { bubbles: true }));
    input.blur();
  };
  return { calls, picked, find, press, write, field, listings: () => calls.filter(([name]) => name === 'listAIPromptBoxTemplates').length };
}

test('a pick brings the settings as they are now, and of two quick ones the last counts', async () => {
  // The executor of a promise runs at once, so this holds the real resolve before any button is
  // pressed.
  let answerFirst = () => {};
  const first = new Promise<void>((resolve) => {
    answerFirst = resolve;
  });
  const load = async (id: string) => {
    if (id === 'a') await first;
    return { ...rowOf(id), configJson: '{"systemPrompt":"One\nTwo"}' };
  };
  const { picked, press } = openLibrary({}, { getAIPromptBoxTemplateByID: load });
  await press('Apply Skill a');
  await press('Apply Skill b');
  // 'b' has to win while 'a' is still waiting. The row says 'kanban', but the service lists no
  // output types, and the skill carries the host's usual output instead.
  expect(await picked).toMatchObject({ id: 'b', name: 'Skill b', systemPrompt: 'One Two', outputType: 'anything' });
  answerFirst();
});

test('a search that is taken back lists nothing anew', async () => {
  const { listings, find } = openLibrary();
  await find('Apply Skill a');
  const before = listings();
  const search = document.querySelector<HTMLInputElement>('#qzAIRecipeLibrarySearchInput');
  // Types 'k' and takes it back 100 ms later, so a search that waits for a pause in typing ends
  // where it began.
  for (const text of ['k', '']) {
    Object.assign(search as HTMLInputElement, { value: text }).dispatchEvent(new Event('input'));
    await new Promise((resolve) => setTimeout(resolve, 100));
  }
  // Gives a delayed listing the time to show up; without this wait the count would be equal too
  // early.
  await new Promise((resolve) => setTimeout(resolve, 500));
  expect(listings()).toBe(before);
});

test('a draft that comes after the user has gone on does not touch what they write', async () => {
  // Each call of writeDrafts puts its own resolve here, so the draft arrives exactly when the test
  // says so.
  let answer = (_drafts: readonly SkillDraft[]) => {};
  const writeDrafts = () =>
    new Promise<readonly SkillDraft[]>((resolve) => {
      answer = resolve;
    });
  const { press, write, field } = openLibrary({ writeDrafts });
  await press('Describe a skill');
  // Nothing is described yet, so this first press must end in the message below; the draft is
  // asked for by the second one.
  await press('Draft the skill');
  await vi.waitFor(
    () => expect(document.querySelector('dialog[open]')?.textContent).toContain('Please describe the skill you want.'),
    30_000,
  );
  await write('Describe the skill', 'plans');
  await press('Draft the skill');
  await press('Back to the skills');
  await press('New skill');
  await write('Name', 'Mine');
  answer([{ name: 'Late' }]);
  // The late draft needs a moment to reach the form, or the check would pass before it could do
  // harm.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect((await field('Name')).value).toBe('Mine');
});

test('neither Escape nor the close button gives up what is written, unless the user says so', async () => {
  const { picked, press, write, field } = openLibrary();
  await press('New skill');
  await write('Name', 'Mine');
  // Escape follows the text directly, while the field still has the focus. Each Cancel below
  // answers the question whether to give up, so the form has to survive both ways of closing.
  await userEvent.type(await field('Instructions'), 'Three branches.{Escape}');
  await press('Cancel');
  await press('Close');
  await press('Cancel');
  expect((await field('Instructions')).value).toBe('Three branches.');
  await press('Close');
  await press('Give up');
  // Giving up settles the pick with undefined rather than rejecting it.
  expect(await picked).toBeUndefined();
});

test('who looks after the public library goes on in it after a change', async () => {
  const { calls, press } = openLibrary(
    {},
    { isRecipeAdmin: () => true, listAIPromptBoxTemplates: () => [{ ...rowOf('a'), approved: true }] },
  );
  const tab = await vi.waitFor(
    () => document.querySelector<HTMLElement>('dialog[open] [role="tab"]') ?? Promise.reject(new Error('No tabs')),
    30_000,
  );
  tab.click();
  // The steps run strictly in turn, since each press waits for its button. The last one needs the
  // row to be on show again after the update.
  for (const name of ['Planning', 'More about Skill a', 'Edit', 'Update Skill', 'More about Skill a']) await press(name);
  // The most recent listing has to ask for the same tab and category as before the edit, not for
  // those the library opened with.
  const [, , listing] = calls.findLast(([name]) => name === 'listAIPromptBoxTemplates') ?? [];
  expect(listing).toMatchObject({ tab: 'public', category: 'planning' });
});

test('an icon that cannot be stored leaves the form as it was, and nothing is saved without it', async () => {
  const { calls, press, write, find } = openLibrary();
  const file = await iconFile(64, 64);
  const spy = vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(function choose(this: HTMLInputElement) {
    const transfer = new DataTransfer();
    transfer.items.add(file);
    this.files = transfer.files;
    this.dispatchEvent(new Event('change'));
  });
  onTestFinished(() => spy.mockRestore());
  await press('New skill');
  await press('Upload an icon');
  // This button appears once the icon is accepted, so the form is not sent before that.
  await find('Remove the icon');
  await write('Name', 'Mine');
  await write('Instructions', 'Short.');
  await press('Create Skill');
  await vi.waitFor(() => expect(document.querySelector('dialog[open]')?.textContent).toContain('The icon could not be stored.'), 30_000);
  // The chosen icon is still in the form after the failure, so the user can try again.
  expect(await find('Remove the icon')).toBeDefined();
  expect(calls.map(([name]) => name)).not.toContain('saveAIPromptBoxTemplate');
});

async function iconFile(width: number, height: number): Promise<File> {
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve));
  return new File([blob as Blob], 'icon.png', { type: 'image/png' });
}

test('what an icon may be', async () => {
  const picture = async (width: number, height: number) => refuseIcon(await iconFile(width, height));
  // A difference of 10 pixels at 512 still counts as square, one of 11 does not. The last picture
  // is square and fails by its size alone.
  expect(await Promise.all([picture(512, 502), picture(512, 501), picture(513, 513)])).toEqual([
    undefined,
    'Image should be square',
    'Image must be 512px or smaller',
  ]);
  // The zero bytes are no readable picture, so type and file size have to be judged without
  // decoding them.
  const file = (size: number, type: string) => refuseIcon(new File([new Uint8Array(size)], 'icon', { type }));
  expect([await file(1, 'text/plain'), await file(2 * 1024 * 1024 + 1, 'image/png')]).toEqual([
    'Please select a valid image file',
    'Image must be under 2MB',
  ]);
});

test('stored settings with line breaks in them are read; what is none is refused', () => {
  // The line break and the tab each become one space, hence two between the letters. An object is
  // taken as it is.
  expect(readSettings('{"text":"a\n\tb"}')).toEqual({ text: 'a  b' });
  expect(readSettings({ text: 'a' })).toEqual({ text: 'a' });
  // '[]' and 'null' are valid JSON but no settings, so parsing without an error is not enough.
  for (const json of ['', '[]', 'null', '{"text"']) expect(() => readSettings(json)).toThrow();
});

test('a skill gives its own hint for the hint that it was applied to, and that one comes back', () => {
  const toolbar = { element: document.createElement('div'), renderNow: vi.fn() };
  const prompt = new PromptSkill({} as never, toolbar);
  const component = { eid: 'c' } as QZ_Component;
  const skill = (placeholderText: string) => ({ name: 'S', systemPrompt: 'Short.', placeholderText }) as Skill;
  // Asks for two hints each time, as a skill may replace only the one it was applied to.
  const hints = () => ['New chart', 'Change it'].map((hint) => prompt.hintFor(component, hint));
  prompt.apply(component, skill('Which data?'), 'New chart');
  expect([hints(), skillFields(component)]).toEqual([['Which data?', 'Change it'], { instructions: 'Short.' }]);
  prompt.apply(component, skill('Which months?'), 'New chart');
  // A skill on component 'd' must leave the hint of 'c' alone, although both were applied to the
  // same text.
  prompt.apply({ eid: 'd' } as QZ_Component, skill('For whom?'), 'New chart');
  expect(hints()).toEqual(['Which months?', 'Change it']);
  prompt.clear(component);
  expect([hints(), skillFields(component)]).toEqual([['New chart', 'Change it'], {}]);
});
