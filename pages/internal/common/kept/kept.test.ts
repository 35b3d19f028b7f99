/*
 * Types into real fields, dialogs and popovers in a browser and checks what becomes of the words:
 * kept on the machine, put back into the same field, offered elsewhere, or let go once they are
 * sent, given up or stored. Typing is noticed by followTyping, keepTyped waits until it is written
 * down, and keptHere reads back what lies there for the present user. The drawer outlives a single
 * test, so each test starts with a fresh page and ends by emptying it. Tests that change the user,
 * the project or the password do a part of that themselves, as the common clean-up sees only what
 * the present state lets it see.
 */
import { html, render } from 'lit';
import { keyed } from 'lit/directives/keyed.js';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { encodeDocument } from '#contract/powerups/document.ts';
import { QZ_UserSession } from '../QZ_UserSession.ts';
import { textField } from '../widgets/controls.ts';
import { openDialog } from '../widgets/dialog.ts';
import { openPopover, popoverElement } from '../widgets/popover.ts';
import { isAnythingWaiting, isCutOff, keep, keptHere, letGo } from './drawer.ts';
import { placeOf } from './fields.ts';
import { offerKept, showAllKept } from './offer.ts';
import { followTyping, keepTyped, leaveProject, leaveWords, openDrawer, throwAway, wasStored } from './typing.ts';

/**
 * Hides the global of the same name within these tests. An aborted controller stays aborted, so
 * each test needs a new one.
 */
let window = new AbortController();

beforeEach(() => {
  window = new AbortController();
  followTyping(window.signal);
  document.body.innerHTML = '<button>Elsewhere</button><main></main>';
});

// The order counts: the fields go first, so that nothing more is typed; then what is still pending
// is written down, since it would otherwise land in the drawer of the next test after this one was
// emptied. The listeners end last, because they take part in all of that.
afterEach(async () => {
  document.body.replaceChildren();
  await keepTyped();
  for (const { id } of await openDrawer()) await throwAway(id);
  for (const { id } of await keptHere()) await letGo(id);
  window.abort();
});

/**
 * Waits for pending words first, or a test would read the drawer before the last keys have reached
 * it. Sorted, so that no test depends on the order in which entries come back.
 */
const wordsKept = async () => {
  await keepTyped();
  return (await keptHere()).map(({ words }) => words).toSorted();
};

/**
 * Cancel and Send do the same here: they only close the dialog. Whatever tells a press on them
 * from Escape, which leaves the words in the drawer, has to come from outside this form.
 */
const openForm = (isQuestion = false) =>
  openDialog({
    title: 'Idea',
    isQuestion,
    body: () => html`<input aria-label="Title" /><textarea aria-label="Why"></textarea>`,
    footer: (dialog) => html`<button class="qz-btn" @click=${() => dialog.close()}>Cancel</button>
      <button class="qz-btn is-main" @click=${() => dialog.close()}>Send</button>`,
  });

/**
 * The click gives the field its focus, but may put the caret anywhere in words that are there
 * already. `words` is in the key syntax of userEvent, so a test that goes on with a text begins
 * with {End}, and {Enter} is a press.
 */
const write = async (label: string, words: string) => {
  await page.getByLabelText(label, { exact: true }).click();
  await userEvent.keyboard(words);
};

test('what is kept while the browser closes the drawer lies in the next one', async () => {
  const closed = new DOMException('The database connection is closing.', 'InvalidStateError');
  // Only the first transaction fails; after it the spy calls the real method again. The words can
  // thus be found only if keep makes a second attempt instead of passing the error on.
  vi.spyOn(IDBDatabase.prototype, 'transaction').mockImplementationOnce(() => {
    throw closed;
  });
  await keep({ name: 'Comment', words: 'Looks good' });
  expect(await wordsKept()).toEqual(['Looks good']);
});

test('what was left in a dialog that has gone on to another thing is there when it comes back to the first', async () => {
  let card = 'one';
  const shown = openDialog({
    title: 'Card',
    body: (dialog) => {
      const turn = () => {
        card = card === 'one' ? 'two' : 'one';
        dialog.redraw();
      };
      // `keyed` throws the old textarea away with each turn, so the words cannot survive in the
      // element itself. The label is the same for both cards; only `data-about` makes the places
      // differ, as in ["Comment","one"] and ["Comment","two"], each followed by what is further
      // out.
      return html`<button class="qz-tool" @click=${turn}>Turn</button>${keyed(card, html`<p data-about=${card}><textarea aria-label="Comment"></textarea></p>`)}`;
    },
    footer: (dialog) => html`<button class="qz-btn" @click=${() => dialog.close()}>Done</button>`,
  });
  await write('Comment', 'Half a comment');
  await page.getByRole('button', { name: 'Turn' }).click();
  await expect.element(page.getByLabelText('Comment')).toHaveValue('');
  await page.getByRole('button', { name: 'Turn' }).click();
  await expect.element(page.getByLabelText('Comment')).toHaveValue('Half a comment');
  await page.getByRole('button', { name: 'Done' }).click();
  await shown;
});

// Both dialogs have the same title and the same label, so `about` is all that tells their fields
// apart. The second must come up empty, and looking at it must not use up what waits for the
// first.
test('what was left in a dialog on one thing is offered in that on no other', async () => {
  const openCode = (about: string) =>
    openDialog({
      title: 'HTML of a block',
      about,
      body: () => html`<textarea aria-label="Code"></textarea>`,
      footer: (dialog) => html`<button class="qz-btn" @click=${() => dialog.close()}>Done</button>`,
    });
  const leave = async (shown: Promise<void>) => {
    await userEvent.keyboard('{Escape}');
    await shown;
  };
  const first = openCode('one');
  await write('Code', 'Half a page');
  await leave(first);
  const other = openCode('two');
  await expect.element(page.getByLabelText('Code')).toHaveValue('');
  await leave(other);
  const again = openCode('one');
  await expect.element(page.getByLabelText('Code')).toHaveValue('Half a page');
  await page.getByRole('button', { name: 'Done' }).click();
  await again;
});

test('what was left in a form beside a toolbar is offered in no other form, and in none for another component', async () => {
  const toolbar = document.querySelector('main') as HTMLElement;
  const open = ({ currentTarget }: Event) => {
    const anchor = currentTarget as HTMLElement;
    const form = popoverElement(`${anchor.textContent} marker`);
    render(html`<textarea aria-label="Description" autofocus></textarea>`, form);
    openPopover(anchor, form);
  };
  render(html`<button @click=${open}>Add</button><button @click=${open}>Edit</button>`, toolbar);
  const found: string[] = [];
  // The second round changes only the map, the third only the form, and both must find nothing.
  // The fourth repeats the first and must find what that left.
  for (const [map, form] of [
    ['one', 'Add'],
    ['two', 'Add'],
    ['one', 'Edit'],
    ['one', 'Add'],
  ] as const) {
    toolbar.dataset.about = map;
    await page.getByRole('button', { name: form }).click();
    // Read at once and without a retry, so the words have to be in the field by the time the click
    // is done.
    found.push((page.getByLabelText('Description').element() as HTMLTextAreaElement).value);
    if (found.length === 1) await userEvent.keyboard('Half a marker');
    await userEvent.keyboard('{Escape}');
  }
  expect(found).toEqual(['', '', '', 'Half a marker']);
});

test('words that stand in their field again without a press are saved with the others', async () => {
  const saved: string[] = [];
  const cards: Record<string, string> = { one: '', two: '' };
  let card = 'one';
  const shown = openDialog({
    title: 'Card',
    body: (dialog) => {
      const turn = () => {
        card = card === 'one' ? 'two' : 'one';
        // Forgets what the owner of the field knew of the card. After two turns, "Half a story"
        // can reach `cards` only if putting the words back also calls `write`; a value that is
        // merely visible in the input would be saved as an empty text.
        cards[card] = '';
        dialog.redraw();
      };
      const about = { value: cards[card], write: (words: string) => Object.assign(cards, { [card]: words }) };
      return html`<button class="qz-tool" @click=${turn}>Turn</button>${keyed(card, html`<p data-about=${card}>${textField('About', about)}</p>`)}`;
    },
    // `push` answers with the new length, which is at least 1, so the dialog closes even if the
    // saved text is empty.
    footer: (dialog) => html`<button class="qz-btn" @click=${() => saved.push(cards[card] ?? '') && dialog.close()}>Save</button>`,
  });
  await write('About', 'Half a story');
  await page.getByRole('button', { name: 'Turn' }).click();
  await page.getByRole('button', { name: 'Turn' }).click();
  await expect.element(page.getByLabelText('About')).toHaveValue('Half a story');
  await page.getByRole('button', { name: 'Save' }).click();
  await shown;
  expect(saved).toEqual(['Half a story']);
});

// The second form is asked for while the first is still open, and shows only once Escape has
// closed that. By then the words of the first must be ready for it. Going on with them must leave
// one entry, not the half and the whole beside each other.
test('a form that waited for the same one to close has what was left in that', async () => {
  const first = openForm(true);
  await write('Why', 'It would turn');
  // Only a question waits for the same one.
  const second = openForm(true);
  await userEvent.keyboard('{Escape}');
  await first;
  await expect.element(page.getByLabelText('Why')).toHaveValue('It would turn');
  await write('Why', '{End} sooner.');
  await userEvent.keyboard('{Escape}');
  await second;
  expect(await wordsKept()).toEqual(['It would turn sooner.']);
});

test('of what two windows have left in one place, the last words show first', async () => {
  const first = openForm();
  // Taken from the real field, so that the entry made below by hand has the very place that this
  // form looks in.
  const { place } = placeOf(page.getByLabelText('Why').element() as HTMLElement);
  await write('Why', 'It would turn sooner.');
  // Stands for another window: the entry goes straight into the drawer, past the typing that this
  // window follows. Reading the drawer again makes it known here before the form is left.
  await keep({ name: 'Why', words: 'Of another window', place, first: '' });
  await openDrawer();
  await userEvent.keyboard('{Escape}');
  await first;
  // The form was left after the other entry was made, so its words come first. Send does away with
  // those, and the next form then finds the older entry in the same place.
  for (const words of ['It would turn sooner.', 'Of another window']) {
    const next = openForm();
    await expect.element(page.getByLabelText('Why')).toHaveValue(words);
    await page.getByRole('button', { name: 'Send' }).click();
    await next;
  }
});

test('what was left while the drawer was being read is not what lay there before', async () => {
  const box = document.createElement('textarea');
  box.ariaLabel = 'Field';
  document.querySelector('main')?.append(box);
  await write('Field', 'It would turn');
  await keepTyped();
  await userEvent.keyboard(' sooner.');
  // Not awaited on purpose: the field has to go while the reading is under way. At that moment the
  // drawer may still hold "It would turn", and that must not win over the longer text that was
  // left meanwhile.
  const reading = openDrawer();
  box.remove();
  await Promise.all([keepTyped(), reading]);
  // A value set by script fires no input event, so this does not count as the user emptying the
  // field. What it holds after the click can come only from what was kept.
  box.value = '';
  document.querySelector('main')?.append(box);
  await page.getByLabelText('Field').click();
  expect(box.value).toBe('It would turn sooner.');
});

test('a form that nobody thought of has its words again, however its user has left it, until they send them or give them up', async () => {
  const first = openForm();
  await write('Title', 'A lighter boat');
  await write('Why', 'It would turn sooner.');
  await userEvent.keyboard('{Escape}');
  await first;
  expect(await wordsKept()).toEqual(['A lighter boat', 'It would turn sooner.']);
  const second = openForm();
  await expect.element(page.getByLabelText('Why')).toHaveValue('It would turn sooner.');
  await expect.element(page.getByLabelText('Title', { exact: true })).toHaveValue('A lighter boat');
  await page.getByRole('button', { name: 'Send' }).click();
  await second;
  expect(await wordsKept()).toEqual([]);
  const third = openForm();
  await expect.element(page.getByLabelText('Why')).toHaveValue('');
  await write('Why', 'Never mind');
  await page.getByRole('button', { name: 'Cancel' }).click();
  await third;
  expect(await wordsKept()).toEqual([]);
});

// An undefined second entry means that nothing may be kept. A search field is passed over, and a
// password field does not count as a written one. The other two are plain inputs that are ruled
// out by their surroundings: a password in the same form, or `data-private` further out.
test.each([
  ['<textarea aria-label="Field"></textarea>', 'some words'],
  ['<div contenteditable aria-label="Field"></div>', 'some words'],
  ['<input type="search" aria-label="Field" />', undefined],
  ['<input type="password" aria-label="Field" />', undefined],
  ['<form><input aria-label="Field" /><input type="password" /></form>', undefined],
  ['<div data-private><input aria-label="Field" /></div>', undefined],
])('what is typed into %s lies on this machine', async (markup, expected) => {
  render('', document.querySelector('main') as HTMLElement);
  document.querySelector('main')?.insertAdjacentHTML('beforeend', markup);
  await write('Field', 'some words');
  expect(await wordsKept()).toEqual(expected ? [expected] : []);
  // Taken out again, they are no work any more.
  await userEvent.keyboard('{Control>}a{/Control}{Delete}');
  expect(await wordsKept()).toEqual([]);
});

// Signs and markup do not count: the words are looked for as Dear, Zoë and more, in this order.
// They must also have been gained. "Dear Zoë, more." had them once before and has them once after,
// so they stay here. With "mo" grown to "more" while "Some more" stands behind, the count is 1
// both times; only when the common end is cut off does it go from 0 to 1. Two equal entries after
// one go from 1 to 2.
test.each([
  ['somebody else takes the field away', () => document.querySelector('main')?.replaceChildren(), ['Dear Zoë, & more']],
  ['the project has them', () => wasStored([{ now: '<p>Dear&nbsp;Zoë, &amp; more</p>' }]), []],
  ['a power-up has them', () => wasStored([{ now: encodeDocument({ title: 'Dear Zoë, & more' }) }]), []],
  [
    'the project had the same words before',
    () => wasStored([{ now: 'Dear Zoë, more. 2', before: 'Dear Zoë, more.' }]),
    ['Dear Zoë, & more'],
  ],
  [
    'the project had half of the last word, and has that word elsewhere',
    () => wasStored([{ now: '["Dear Zoë, & more", "Some more"]', before: '["Dear Zoë, & mo", "Some more"]' }]),
    [],
  ],
  [
    'the project has them once more than before',
    () => wasStored([{ now: '["Dear Zoë, & more", "Dear Zoë, & more"]', before: '["Dear Zoë, & more", ""]' }]),
    [],
  ],
])('words stay here when %s', async (_case, happen, expected) => {
  document.querySelector('main')?.insertAdjacentHTML('beforeend', '<textarea aria-label="Field"></textarea>');
  await write('Field', 'Dear Zoë, & more');
  // Called for its wait alone: the words have to lie in the drawer before the case happens to
  // them.
  await wordsKept();
  happen();
  await page.getByRole('button', { name: 'Elsewhere' }).click();
  expect(await wordsKept()).toEqual(expected);
});

test('the last letters of a field that its owner closes while storing them are stored', async () => {
  document.querySelector('main')?.insertAdjacentHTML('beforeend', '<textarea aria-label="Cell"></textarea>');
  await write('Cell', 'Y');
  // Confirms only the first letter. The rest is typed afterwards, and the field is gone before the
  // second report comes, so that report has to be held against the last state of the field, "Yes",
  // and not against the "Y" known before.
  wasStored([{ now: '["Y"]', before: '[""]' }]);
  await userEvent.keyboard('es');
  document.querySelector('textarea')?.remove();
  wasStored([{ now: '["Yes"]', before: '["Y"]' }]);
  expect(await wordsKept()).toEqual([]);
});

// The paragraph is a part of the page, and is told of once before it and once after it. Either way
// the larger text must be what remains, as it has all that the smaller one has.
test('a field and the page around it that go together are one thing, whichever tells first', async () => {
  const [words, whole] = ['A whole paragraph of it.', 'Title\nA whole paragraph of it.'];
  await leaveWords('Deleted', words);
  await leaveWords('Deleted', whole, { copied: '<component/>' });
  await leaveWords('Deleted', words);
  expect(await wordsKept()).toEqual([whole]);
  for (const { id } of await keptHere()) await throwAway(id);
});

// The same words come in twice, from the owner who gives a reason and from the field that goes
// away with them in it. They must make one entry.
test('words whose field has gone are one thing, with the reason that its owner tells', async () => {
  document.querySelector('main')?.insertAdjacentHTML('beforeend', '<textarea aria-label="Field"></textarea>');
  await write('Field', 'A whole paragraph of it.');
  await leaveWords('Deleted', 'A whole paragraph of it.');
  document.querySelector('textarea')?.remove();
  expect(await wordsKept()).toEqual(['A whole paragraph of it.']);
  for (const { id } of await keptHere()) await throwAway(id);
});

test('the end of a word is not taken for one that is stored later', async () => {
  await leaveWords('The end of what you wrote', '6x');
  // A plain search finds "6x" at index 6 of "grace56x", so a hit alone must not be enough to let
  // such short words go. They stay in the drawer, yet do not count as waiting.
  wasStored([{ now: 'grace56x' }]);
  expect(await wordsKept()).toEqual(['6x']);
  expect(await isAnythingWaiting()).toBe(false);
  for (const { id } of await keptHere()) await throwAway(id);
});

test('what was cut off is offered until its user has it elsewhere', async () => {
  await leaveWords('Somebody has deleted this card.', 'A whole paragraph of it.');
  await offerKept();
  await page.getByRole('button', { name: 'Show' }).click();
  await expect.element(page.getByLabelText('Words')).toHaveValue('A whole paragraph of it.');
  // Looking at the words and leaving again settles nothing. They go only when a later report shows
  // them stored.
  await userEvent.keyboard('{Escape}');
  wasStored([{ now: 'A whole paragraph of it.' }]);
  expect(await wordsKept()).toEqual([]);
});

test('a word that others wrote is offered as theirs; one of its user only where they were told of it', async () => {
  const reason = 'Somebody else has written in what you have deleted';
  await leaveWords(reason, 'Tea', { isOfOthers: true });
  await leaveWords('Deleted', 'Milk', { id: 'milk' });
  await offerKept();
  const offer = page.getByText(reason);
  await expect.element(offer).toBeVisible();
  await page.getByRole('button', { name: 'Show' }).click();
  // A locator has to match a single element here, so this also shows that "Milk" is not offered
  // along with "Tea".
  await expect.element(page.getByLabelText('Words')).toHaveValue('Tea');
  await page.getByRole('button', { name: 'Later' }).click();
  const shown = showAllKept('milk');
  // Asked for by its id, the user's own word does appear. The search is narrowed to its region,
  // since "Tea" was only put off and may stand beside it.
  await expect.element(page.getByRole('region', { name: 'Deleted', exact: true }).getByLabelText('Words')).toHaveValue('Milk');
  await page.getByRole('button', { name: 'Later' }).click();
  await shown;
});

test('what was left in a field of a project is offered elsewhere once that has closed itself to its user', async () => {
  const main = { editorController: { projectObj: { id: 'plan' } }, rtc: { refusal: '' } };
  vi.stubGlobal('qz_main', main);
  onTestFinished(() => void vi.unstubAllGlobals());
  const shown = openForm();
  await write('Why', 'It would turn sooner.');
  await userEvent.keyboard('{Escape}');
  await shown;
  await keepTyped();
  main.rtc.refusal = 'You have no access to this project.';
  // Called while the refusal is set and the id is still that of the project being left, after the
  // words are written down. Only then does the id change, so that the check runs in another
  // project, where the words must count as cut off.
  await leaveProject();
  main.editorController.projectObj.id = 'another';
  main.rtc.refusal = '';
  expect((await keptHere()).filter(isCutOff).map(({ words }) => words)).toEqual(['It would turn sooner.']);
});

// The entry was stored in data named "today". The same name means that the service still has it,
// another name that it is lost, and an unknown name is no proof of a loss.
test.each([
  ['today', false],
  ['yesterday', true],
  [undefined, false],
])('what the service had is lost by signing out only where its data have another name since: %s', async (name, isLost) => {
  const id = await keep({ name: '', words: '', copied: '<component/>', isLeft: true, storedIn: 'today' });
  expect(await isAnythingWaiting(async () => name)).toBe(isLost);
  await letGo(id);
});

test('words stay with their user when the account gets another address, and whoever takes the former one never sees them', async () => {
  const signIn = (username: string, accountId: string, createDate: number) =>
    QZ_UserSession.setUser({ username, accountId, createDate: new Date(createDate) });
  // Runs after afterEach, which therefore still works as the last user that the test has set. That
  // is why the test empties the drawer for its other users itself.
  onTestFinished(() => QZ_UserSession.setUser({ username: '' }));
  const words = async () => (await keptHere()).map((kept) => kept.words).toSorted();
  // A service that names no accounts.
  QZ_UserSession.setUser({ username: 'ida@example.com' });
  await keep({ name: 'Comment', words: 'Before' });
  // The account is as old as the epoch, so it existed when "Before" was kept under the bare
  // address, and may take those words over.
  signIn('ida@example.com', 'ida', 0);
  await keep({ name: 'Comment', words: 'Since' });
  expect(await words()).toEqual(['Before', 'Since']);
  signIn('ida@new.example', 'ida', 0);
  expect(await words()).toEqual(['Before', 'Since']);
  QZ_UserSession.setUser({ username: 'ida@example.com' });
  await keep({ name: 'Comment', words: 'Never taken over' });
  // A second ahead of the clock, so this account is surely younger than the words that lie under
  // its address. They must have belonged to somebody else, and it sees none and is told of none.
  signIn('ida@example.com', 'stranger', Date.now() + 1000);
  expect([await words(), await isAnythingWaiting()]).toEqual([[], false]);
  // keptHere answers only for the user who is signed in, so each has to be signed in again for
  // their own words to be removed.
  QZ_UserSession.setUser({ username: 'ida@example.com' });
  for (const { id } of await keptHere()) await letGo(id);
  signIn('ida@new.example', 'ida', 0);
  for (const { id } of await keptHere()) await letGo(id);
});

test('what its owner makes of confirmed words is never taken back for them', async () => {
  document.querySelector('main')?.insertAdjacentHTML('beforeend', '<input aria-label="Folder" value="/home" />');
  const field = document.querySelector('input') as HTMLInputElement;
  await write('Folder', '/plans{Enter}');
  await page.getByRole('button', { name: 'Elsewhere' }).click();
  // The answer has taken a while, and the next step leads back to where it began.
  field.value = '/mnt/disk';
  await page.getByRole('button', { name: 'Elsewhere' }).click();
  // Back to the value from before the typing, which is the state in which words that were merely
  // left would be put in again. Here Enter has confirmed them, so the field must keep what its
  // owner gave it.
  field.value = '/home';
  await page.getByLabelText('Folder').click();
  expect(field.value).toBe('/home');
});

test('words that the owner of their field has kept, too, go on as one text', async () => {
  const box = document.createElement('textarea');
  box.ariaLabel = 'Prompt';
  // The box is the same element each time and holds its value while it is off the page. Each round
  // thus leaves a longer text that begins with the one before, and only the longest may remain.
  for (const more of ['A boat', ' with a sail', ' and oars']) {
    document.querySelector('main')?.append(box);
    await write('Prompt', `{End}${more}`);
    box.remove();
    await keepTyped();
  }
  expect(await wordsKept()).toEqual(['A boat with a sail and oars']);
});

test('what is written in a protected file lies on the machine sealed, and only its password opens it', async () => {
  const file = { WIRE_ENCRYPTED: true, WIRE_ENCRYPT_KEY: 'correct horse' };
  vi.stubGlobal('qz_main', file);
  onTestFinished(() => void vi.unstubAllGlobals());
  const recording = new Blob(['a voice'], { type: 'audio/webm' });
  const id = await keep({ name: 'Comment', words: 'Nobody may know', file: recording });
  // Reads the database directly, since keptHere would give the words already opened. The version
  // has to be the one that is in use: a lower one fails, and a higher one asks for an upgrade.
  const opening = indexedDB.open('kept', 1);
  await new Promise((resolve) => Object.assign(opening, { onsuccess: resolve }));
  const reading = opening.result.transaction('kept').objectStore('kept').get(id);
  await new Promise((resolve) => Object.assign(reading, { onsuccess: resolve }));
  expect(JSON.stringify(reading.result)).not.toMatch(/Nobody|Comment/);
  // A Blob turns into {} in JSON, so the recording needs a check of its own.
  expect(reading.result.file).toBeUndefined();
  const [kept] = await keptHere();
  expect([kept?.words, await kept?.file?.text()]).toEqual(['Nobody may know', 'a voice']);
  // The password is looked up at the time of reading. An entry that it does not open is left out,
  // without an error for the others.
  file.WIRE_ENCRYPT_KEY = 'guessed';
  expect(await keptHere()).toEqual([]);
  // By its id, because the clean-up after the test goes by keptHere, which does not list this
  // entry under the wrong password.
  await letGo(id);
});

test('a clock that is ahead at one start throws no words away; after two months of work they are gone', async () => {
  // Taken before the clock is replaced, so that the days are all counted from one fixed time.
  const now = Date.now();
  const clock = vi.spyOn(Date, 'now');
  onTestFinished(() => clock.mockRestore());
  const startAfter = async (days: number) => {
    clock.mockReturnValue(now + days * 86_400_000);
    return (await keptHere()).map(({ words }) => words);
  };
  await leaveWords('Comment', 'Half a comment');
  // One start that seems to be 1000 days later must not age the words. Sixty starts on days 0 to
  // 59 do not use up their time either; on day 61 it is over.
  expect(await startAfter(1000)).toEqual(['Half a comment']);
  for (let day = 0; day < 60; day++) expect(await startAfter(day)).toEqual(['Half a comment']);
  expect(await startAfter(61)).toEqual([]);
});

test('words are kept on after the browser has ended the database, as when somebody clears its data', async () => {
  // Changes nothing and only records: the first context is the database on which keep has opened
  // its transaction, which is not to be had otherwise.
  const opened = vi.spyOn(IDBDatabase.prototype, 'transaction');
  onTestFinished(() => opened.mockRestore());
  await keep({ name: 'Comment', words: 'Before' });
  const database = opened.mock.contexts[0] as IDBDatabase;
  database.close();
  // Calling close() from a script fires no close event, as the browser does when it ends the
  // connection itself, so the event is sent by hand. The next keep then has to open the database
  // anew, and finds the earlier words still in it.
  database.dispatchEvent(new Event('close'));
  await keep({ name: 'Comment', words: 'After' });
  expect(await wordsKept()).toEqual(['After', 'Before']);
});
