/*
 * Runs answers of the AI against a test editor and checks what they do to pages, components and
 * links, and how they are taken back. A shared opener builds the editor and gives back helpers:
 * one carries out a single answer, another sums up the pages as short texts. The tests build on
 * the order of answers, because an undo takes back the latest one that still has something to take
 * back.
 */
import { expect, test, vi } from 'vitest';
import type { WindowCalls } from '#contract/ai/hands.ts';
import { wireframing } from '../../main/wireframing.ts';
import { allActions } from '../../model/interactions.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import { openTestEditor } from '../../testing/openTestEditor.ts';

async function open() {
  const { features = [] } = wireframing;
  const opened = await openTestEditor({ a: '' }, undefined, 'Owner', { deletePage: async () => {} }, { features });
  // Calls to the shared session do nothing here and settled resolves at once, so code that waits
  // for it goes straight on.
  const room = {
    siteMapSync() {},
    changeSync() {},
    editorSync() {},
    pagesizeSync() {},
    settled: async () => {},
    expectPage() {},
    followPage() {},
    isKept: () => false,
  };
  Object.assign(qz_main, {
    rtc: { ...room, lockedComponents: new Map(), joins: [], memberCollection: { data: [] }, events: new EventTarget() },
  });
  const assistant = await opened.editor.use('hvoController');
  // The cast is needed because the controller's type does not offer actions to outside callers.
  const actions = await (assistant as unknown as { actions(): Promise<NonNullable<typeof assistant>['actionController']> }).actions();
  /** Carries out what one answer asks for. */
  const answer = async <Name extends keyof WindowCalls>(name: Name, result: WindowCalls[Name]) => {
    // Marks where an answer starts. All steps of one call belong together, and a later undo takes
    // them back as one.
    actions?.beginAnswer();
    return actions?.execFunction({ function: { name, result } }, new AbortController().signal);
  };
  const rename = (name: string, to: string) => answer('work', { steps: [{ do: 'rename', name, to }] });
  // One text per page, its name and its number of components: a page Home with a single button
  // reads “Home: 1”.
  const tree = () => QZ_PagePool.getPages().data.map(({ pageName, childComponents }) => `${pageName}: ${childComponents.size()}`);
  return { ...opened, answer, rename, tree };
}

const button = { t: 'QZ_Button2', x: 10, y: 10, w: 100, h: 40 };
/**
 * The answer carries its content as JSON text, as the service would send it. Each screen made this
 * way holds one button, which is why the counts below start at 1.
 */
const screen = (title: string, text: string) =>
  ({
    do: 'show',
    title,
    kind: 'screen',
    answer: { aitype: 'genwhiteboard', data: { generatedui: JSON.stringify({ title, c: [{ ...button, text }] }) } },
  }) as const;

test('where the page is gone to which a button was to lead, all else is done', async () => {
  const { answer } = await open();
  await answer('work', { steps: [screen('Home', 'Pay')] });
  const [pay] = QZ_PagePool.getPages().data[0]?.childComponents.data ?? [];
  const c = [{ id: pay?.cid, opens: 'Cart', text: 'Buy' }];
  // No page Cart was ever made, so the link must fail. The new text in the same step has to arrive
  // all the same, and the reply names only what was left out.
  const said = await answer('work', { steps: [{ do: 'edit', c, removed: [], isFree: true }] });
  expect([said, pay]).toMatchObject(['**Not all of this was done.** There is no page “Cart” any more.', { text: 'Buy' }]);
});

test('"undo that" takes back an answer with all its pages, and then the one before', async () => {
  const { editor, answer, rename, tree } = await open();
  // The page size is noted too, as making screens may change it and the last undo must restore it.
  const before = [tree(), editor.pageSize];
  expect(await answer('work', { steps: [screen('Home', 'Pay'), screen('Cart', 'Back')] })).toBeUndefined();
  const made = tree();
  expect(made).toEqual(['Home: 1', 'Cart: 1']);
  expect(await rename('Cart', 'Basket')).toBeUndefined();
  expect(tree()).toEqual(['Home: 1', 'Basket: 1']);
  // The page is called Basket by now, so its old name finds nothing. This refused answer takes no
  // turn in the undos below: three answers changed something, and three undos lead back to the
  // start.
  expect(await rename('Cart', 'Bag')).toMatchObject({ why: 'There is no page “Cart” any more.' });
  const [pay] = QZ_PagePool.getPages().data[0]?.childComponents.data ?? [];
  const c = [{ id: pay?.cid, opens: 'Home' }];
  expect(await answer('work', { steps: [{ do: 'edit', c, removed: [], isFree: true }] })).toBeUndefined();
  // Links hold page ids, and the name is looked up at each call. That is why the first undo shows
  // Basket, the present name of the page once called Cart.
  const links = () => (pay ? allActions(pay).map(({ pageid = '' }) => QZ_PagePool.getPage(pageid)?.pageName) : []);
  expect(links()).toEqual(['Home']);
  await answer('undo', {});
  expect(links()).toEqual(['Basket']);
  await answer('undo', {});
  expect(tree()).toEqual(made);
  await answer('undo', {});
  // Waits for the state instead of reading it at once, since removing the pages may end after the
  // answer does.
  await vi.waitFor(() => expect([tree(), editor.pageSize]).toEqual(before));
  expect(await answer('undo', {})).toMatchObject({ instead: 'There is nothing left that I could take back.' });
});

test('a screen that is asked for beside another one has a page of its own, and a press can lead there at once', async () => {
  const { editor, answer, tree } = await open();
  await answer('work', { steps: [screen('Home', 'Pay')] });
  const [pay] = editor.page?.childComponents.data ?? [];
  const before = tree();
  // This step comes before the one that makes Login, in the same answer, and must still find that
  // page.
  const link = { do: 'edit', c: [{ id: pay?.cid, opens: 'Login' }], removed: [], isFree: true } as const;
  expect(await answer('work', { steps: [link, screen('Login', 'Sign in')] })).toBeUndefined();
  expect(tree()).toEqual([...before, 'Login: 1']);
  expect(pay && allActions(pay).map(({ pageid = '' }) => QZ_PagePool.getPage(pageid)?.pageName)).toEqual(['Login']);
  // Of what was done on a page that is deleted by then, nothing is left to take back.
  const login = QZ_PagePool.getPages().data.at(-1) as QZ_Page;
  const bold = { do: 'edit', c: [{ id: login.childComponents.data[0]?.cid, fontSize: 40 }], removed: [], isFree: true } as const;
  // The change goes to a page given by its id and not to the one in view, so the reply has to say
  // where it is.
  expect(await answer('work', { steps: [bold], page: login.eid })).toContain('It is on the page “Login”.');
  await (await editor.use('pageController'))?.removePage(login);
  // One undo is enough: the larger font went with its page, so the answer before it is the one
  // taken back, and the button ends with no link.
  await answer('undo', {});
  await vi.waitFor(() => expect([tree(), pay && allActions(pay)]).toEqual([before, []]));
});

test('one undo by hand takes back the names that an answer gave to pages, with all else that it did', async () => {
  const { answer, tree } = await open();
  await answer('work', { steps: [screen('Home', 'Pay'), screen('Cart', 'Back')] });
  // The edit names no id and so adds a button, which takes Home from 1 component to 2. It stands
  // between two renames, so that the single undo has to cover names and content alike.
  const steps = [
    { do: 'rename', name: 'Home', to: 'Start' },
    { do: 'edit', c: [{ ...button, text: 'Help' }], removed: [], isFree: true },
    { do: 'rename', name: 'Cart', to: 'Basket' },
  ] as const;
  await answer('work', { steps });
  expect(tree()).toEqual(['Start: 2', 'Basket: 1']);
  // Goes through the editor's own history and not through an undo answer. It must bring back both
  // names and remove the button, and the redo must restore all three steps.
  QZ_ChangeManager.execUndo();
  await vi.waitFor(() => expect(tree()).toEqual(['Home: 1', 'Cart: 1']));
  QZ_ChangeManager.execRedo();
  await vi.waitFor(() => expect(tree()).toEqual(['Start: 2', 'Basket: 1']));
});
