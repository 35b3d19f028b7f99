import '#styles/index.css';
import { expect, test, vi } from 'vitest';
import { page as screen, userEvent } from 'vitest/browser';
import { shell } from '#common/shell.ts';
import type { PilotAction, PilotReply, PilotView } from '#contract/ai/autopilot.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { openTestBoard, storedNote } from '../../testing/openTestBoard.ts';

import { guardProject } from './LeaveGuard.ts';

/**
 * The conditional type goes through the union member by member. A plain `Omit` on the whole union
 * would keep just the fields that all actions share.
 */
type Step = PilotAction extends infer Each ? (Each extends PilotAction ? Omit<Each, 'next'> : never) : never;
type Decide = (view: PilotView, refOf: (name: string) => string) => Step | Promise<Step>;

/** A board whose service decides as the test says. */
async function openPilot(decide: Decide) {
  const opened = await openTestBoard(storedNote('a', 5000, 5000) + storedNote('b', 5300, 5000));
  const views: PilotView[] = [];
  const ended: string[] = [];
  const autopilotCall = async (view: PilotView | { op: 'end'; runId: string }): Promise<PilotReply> => {
    // The end of a run is a call too. It is noted apart, so that `views` holds requests for a step
    // and nothing else.
    if (view.op === 'end') {
      ended.push(view.runId);
      return { ok: false, error: '' };
    }
    views.push(view);
    // Part of a name is enough, and the empty string comes back when nothing in the view matches.
    const refOf = (name: string) => view.things.find((thing) => thing.name.includes(name))?.ref ?? '';
    return { ok: true, action: { next: '', ...(await decide(view, refOf)) } as PilotAction };
  };
  const rtc = {
    autopilotCall,
    socket: { connected: true },
    joins: [],
    joinAll: async (data: object) => data,
    halvoroCall: vi.fn(),
    changeSync: vi.fn(),
    isKept: () => true,
    events: new EventTarget(),
  };
  // The service is in place before the controllers are loaded, so a call they make through
  // `qz_main.rtc` lands in the stub.
  Object.assign(qz_main, { rtc });
  await opened.editor.use('hvoController');
  const pilot = (await opened.editor.use('autopilotController')) as NonNullable<QZ_Main['autopilotController']>;
  pilot.arm();
  const said = () => document.querySelector('#qzHalvoroChatPanel')?.textContent?.replace(/\s+/g, ' ') ?? '';
  const press = (name: string) =>
    vi.waitFor(() => {
      // Cards stay in the chat after their answer, with their buttons disabled, so the last button
      // of that name is the one that counts. Throwing makes `waitFor` try again until it is there
      // and enabled.
      const button = [...document.querySelectorAll<HTMLButtonElement>('#qzHalvoroChatPanel button')].findLast(
        (one) => one.textContent?.trim() === name,
      );
      if (!button || button.disabled) throw new Error(`There is no ${name} in ${said()}`);
      button.click();
    }, 30_000);
  const end = () => vi.waitFor(() => expect(pilot.busy()).toBe(false), 30_000);
  const colour = (cid: string) => String(Reflect.get(opened.editor.getComponentByCId(cid) ?? {}, 'text'));
  return { ...opened, pilot, views, ended, said, press, end, colour };
}

/**
 * Removes a note in two steps, without state of its own: it clicks the note until the latest line
 * of `done` says that this note is selected, and then presses Delete.
 */
const remove = (refOf: (name: string) => string, view: PilotView, name: string): Step =>
  view.done.at(-1)?.includes(`Note "${name}"`) && view.done.at(-1)?.includes('selected')
    ? { do: 'key', keys: 'Delete' }
    : { do: 'click', ref: refOf(`Note "${name}"`) };

test('a menu that the user opens while the autopilot is still loading stays', async () => {
  const { pilot } = await openPilot(() => ({ do: 'done' }));
  // `openPilot` has armed it already, so it is disarmed first and the menu opens without it.
  pilot.disarm();
  await screen.getByRole('button', { name: 'Add', exact: true }).click();
  pilot.arm();
  expect([pilot.armed, document.querySelector('.qz-menu')?.textContent]).toEqual([true, expect.stringContaining('Add image')]);
});

test('a removal is asked about each time, and what the user does not allow does not happen', async () => {
  const { pilot, page, press, end, said, views } = await openPilot((view, refOf) => {
    if (view.done.some((line) => line.includes('did not allow'))) return { do: 'done' };
    // Nothing is selected yet, so there is nothing to ask about.
    if (view.done.length === 0) return { do: 'key', keys: 'Delete' };
    // The line that tells of the first removal moves the choice on from a to b.
    return remove(refOf, view, view.done.some((line) => line.includes('is gone')) ? 'b' : 'a');
  });
  // The keys go to whatever has the focus, so this also relies on the composer having it once the
  // autopilot is armed.
  await userEvent.keyboard('Delete both notes{Enter}');
  await vi.waitFor(() => expect(said()).toContain('This may remove something'), 30_000);
  // `confirmCard` shows that button when it gets a `forRun` label; a removal must come without
  // one, or a single yes would cover the second note too.
  expect(said()).not.toContain('Allow for this run');
  await press('Allow');
  await vi.waitFor(() => expect(page.childComponents.size()).toBe(1), 30_000);
  // The Skip button of the first card is disabled by now, so this waits for the card about note b.
  await press('Skip');
  await end();
  expect([page.childComponents.size(), views[0]?.goal, pilot.memory.at(-1)?.summary]).toEqual([
    1,
    'Delete both notes',
    'Done. Note "a" is gone.',
  ]);
});

test('it asks what is meant, takes in remarks, and takes back its own steps alone', async () => {
  const { editor, pilot, page, press, end, views } = await openPilot(async (view, refOf) => {
    if (view.done.length === 0) return { do: 'ask', question: 'Which note?', options: ['a', 'b'] };
    if (view.done.length === 1) return { do: 'drag', from: refOf('Note "a"'), to: { x: 5090, y: 5390 } };
    // This happens while the service is still deciding, so the edit and the remark arrive in the
    // middle of a request.
    if (view.done.length === 2 && !view.note) {
      // The user works meanwhile, and adds a remark.
      QZ_ChangeManager.edit([editor.getComponentByCId('b')], (note) => note && Object.assign(note, { text: 'mine' }));
      pilot.submit('and the other one too');
      // The remark makes this answer out of date. If the run took it, it would end here and note b
      // would never move.
      return { do: 'give_up', summary: 'Never' };
    }
    // The user's edit has changed the text of b, and the view now names the note by it.
    if (view.done.length === 2) return { do: 'drag', from: refOf('Note "mine"'), to: { x: 5390, y: 5390 } };
    return { do: 'done' };
  });
  pilot.submit('Move a note down');
  await press('b');
  await end();
  // Rounds to steps of 50, so that a few units of drift in a drag do not matter: 5290 counts as
  // 5300.
  const place = (cid: string) => Math.round((editor.getComponentByCId(cid)?.y ?? 0) / 50) * 50;
  expect([place('a'), place('b'), page.undo.length]).toEqual([5300, 5300, 2]);
  expect(views.at(-1)).toMatchObject({ note: 'and the other one too' });
  expect(views[1]?.done[0]).toBe('Asked "Which note?": the user has said "b"');
  await press('Undo all');
  // Both moves are taken back, but the text that the user wrote during the run stays.
  expect([place('a'), place('b'), Reflect.get(editor.getComponentByCId('b') ?? {}, 'text')]).toEqual([5000, 5000, 'mine']);
  // Undo all can itself be undone, and one undo brings both moves back.
  QZ_ChangeManager.execUndo();
  expect([place('a'), place('b')]).toEqual([5300, 5300]);
});

test('stopped in the middle of a drag, the board is as before, and whatever waits ends', async () => {
  // The answer is the same drag each time, so this run does not finish by itself and has to be
  // stopped.
  const { pilot, page, said, ended, editor } = await openPilot((_view, refOf) => ({
    do: 'drag',
    from: refOf('Note "a"'),
    to: { x: 5090, y: 5390 },
  }));
  pilot.submit('Move it');
  await vi.waitFor(() => expect(document.querySelector('.editor-shield')).not.toBeNull(), 30_000);
  expect(pilot.acting()).toBe(true);
  pilot.stop();
  await vi.waitFor(() => expect(pilot.acting()).toBe(false), 30_000);
  // The note is back at its old place, no undo entry is left, and the service has heard of the end
  // once, with the id of this run.
  expect([editor.getComponentByCId('a')?.y, page.undo.length, ended]).toEqual([5000, 0, [pilot.run?.id]]);
  expect(said()).toContain('Stopped. Everything done so far stays on the board.');
});

test("a way out of the project is the user's to take", async () => {
  const open = vi.fn(() => null);
  vi.stubGlobal('open', open);
  const { press, end, said } = await openPilot((view, refOf) =>
    view.done.length === 0 ? { do: 'click', ref: refOf('Read more') } : { do: 'done' },
  );
  const button = Object.assign(document.createElement('button'), {
    textContent: 'Read more',
    onclick: () => window.open('https://example.com/'),
  });
  // Fixed above everything else, so that a click at its place hits the button and not the board.
  button.style.cssText = 'position: fixed; top: 0; left: 0; z-index: 9999';
  document.body.append(button);
  await userEvent.keyboard('Open the manual{Enter}');
  await vi.waitFor(() => expect(said()).toContain('Click "Read more" opens a new tab.'), 30_000);
  // The button's own handler must not get through to `window.open` before the user has decided.
  expect(open).not.toHaveBeenCalled();
  await press('Take over');
  await end();
  // The button passes an address alone. The further arguments show that the window is opened on
  // the user's answer, not by the button's call.
  expect(open).toHaveBeenCalledWith('https://example.com/', '_blank', 'noopener');
  // After the run `window.open` has to be the same function as before it.
  expect([said().includes('Handed over to you: Click "Read more".'), window.open]).toEqual([true, open]);
  vi.unstubAllGlobals();
});

test('what has asked for a way out that nobody takes ends with the run', async () => {
  const end = new AbortController();
  const blocked: string[] = [];
  const block = ({ url }: { readonly url: string }) => void blocked.push(url);
  guardProject(() => false, block, end.signal);
  const opening = shell.openInSystemBrowser('https://example.com/');
  // Nobody has taken the way out, so without this rejection the caller would wait on.
  end.abort();
  await expect(opening).rejects.toThrow('The way out was not taken');
  expect(blocked).toEqual(['https://example.com/']);
});

test("the composer is the autopilot's while that is armed, and one thing sits on it at a time", async () => {
  const { pilot, end } = await openPilot(() => ({ do: 'done' }));
  const { chat } = pilot;
  const { box } = chat.view;
  chat.attach({ icon: 'photo', name: 'a.png', file: new File(['a'], 'a.png'), fields: () => ({}) });
  // With an empty box the send is still taken: the file moves from the chat to the autopilot, and
  // no run starts.
  expect([pilot.takeSend(), pilot.files.size, chat.attachment, pilot.busy()]).toEqual([true, 1, null, false]);
  Object.assign(qz_main.rtc?.socket ?? {}, { connected: false });
  box.text = 'A goal';
  // Without a connection the goal stays in the box, so the user does not lose it.
  expect([pilot.takeSend(), box.text, pilot.busy()]).toEqual([true, 'A goal', false]);
  Object.assign(qz_main.rtc?.socket ?? {}, { connected: true });
  expect([pilot.takeSend(), box.text, pilot.busy()]).toEqual([true, '', true]);
  await end();
  expect([pilot.armed, pilot.files.size]).toEqual([true, 0]);
  chat.applySkill({ id: 'a', name: 'Kind', systemPrompt: '', placeholderText: '', outputType: '', skillType: 'read' } as never);
  // A skill takes the composer back: the autopilot is disarmed and leaves the send to the chat.
  expect([pilot.armed, pilot.takeSend()]).toEqual([false, false]);
  pilot.arm();
  // Arming works the other way round and drops the skill.
  expect([chat.activeSkill, box.field.placeholder]).toEqual([null, 'What shall Veka do for you here?']);
  pilot.disarm();
  expect(box.field.placeholder).toBe('Enter to send, Shift+Enter for new line');
});

test('Ctrl+/ on the board asks what is to be done there', async () => {
  const { pilot, views, end, said, page } = await openPilot((view) => {
    const draw = { do: 'draw', points: [5000, 5100, 5200].map((x) => ({ x, y: 5400 })) } as const;
    return view.done.length === 0 ? draw : { do: 'done' };
  });
  await userEvent.click(document.querySelector('#qzEditorHolder') as Element, { position: { x: 300, y: 560 } });
  await userEvent.keyboard('{Control>}/{/Control}');
  const field = () => document.querySelector<HTMLInputElement>('.qzAutopilotBubbleInput');
  await vi.waitFor(() => expect(document.activeElement).toBe(field()), 30_000);
  // Escape closes the bubble without starting a run, and the shortcut has to open it anew
  // afterwards.
  await userEvent.keyboard('{Escape}');
  expect([field(), pilot.busy()]).toEqual([null, false]);
  await userEvent.keyboard('{Control>}/{/Control}');
  await vi.waitFor(() => expect(document.activeElement).toBe(field()), 30_000);
  await userEvent.keyboard('Underline this{Enter}');
  await end();
  expect(views[0]?.focus).toMatch(/^board point \(\d+,\d+\)/);
  expect(said()).toMatch(/^ ?Underline this \((?:near|at an empty spot)/);
  // The stroke is expected to leave no undo entry on this board.
  expect(page.undo.length).toBe(0);
});
