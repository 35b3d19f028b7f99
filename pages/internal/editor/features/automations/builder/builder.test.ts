/*
 * Checks the builder and its menu together against an around without a service. One test walks
 * through the menus at random and compares what the builder calls complete with what the schema of
 * a saved automation takes. The others each fix one course of events: answers that come late,
 * refused switches, missing fields, paused automations and lists that load level by level. Most
 * wait with settled, which only lets promises go on; the test of the search uses fake timers,
 * since that one depends on a delay.
 */
import { expect, test, vi } from 'vitest';
import { automationOf } from '#contract/automations/catalogue.fixture.ts';
import { modeCan, modeOf } from '#contract/automations/modes.ts';
import { placeFits } from '#contract/automations/places.ts';
import type { Automation } from '#contract/automations/record.ts';
import { payload } from '#contract/automations/saving.ts';
import { savedAutomation } from '#contract/automations/shape.ts';
import type { SentencePart } from '#contract/automations/todo.ts';
import { AutomationBuilder } from './AutomationBuilder.ts';
import { aroundOf } from './around.fixture.ts';

/** All that needs no time has happened. */
async function settled(): Promise<void> {
  // Twenty turns of the promise queue, without a timer. A longer chain of promises would need more
  // turns.
  for (let turn = 0; turn < 20; turn++) await Promise.resolve();
}

const daily = { kind: 'schedule', every: 'day', time: '09:00' } as const;
const whole = automationOf({ when: daily, make: { type: 'board', prompt: 'My week' }, in: { mode: 'new' } });

/** The same row of numbers for the same start. */
function* numbersFrom(start: number): Generator<number, never> {
  // The start must not be 0, or the state would stay 0. The product stays below 2 to the power of
  // 53, so it is exact. Start 7919 gives the state 382258049 and the number 0.178.
  for (let state = start; ; ) {
    state = (state * 48271) % 2147483647;
    yield state / 2147483647;
  }
}

test('whatever is chosen in the menus, the service takes it, or the main button says what is missing', async () => {
  const parts: SentencePart[] = ['from', 'when', 'read', 'make', 'how', 'in', 'inboard', 'then'];
  let saved = 0;
  const reached = new Set<string>();
  for (let walk = 1; walk <= 60; walk++) {
    const { around } = aroundOf();
    const builder = new AutomationBuilder(automationOf(), around, walk % 2 === 0);
    // The start depends on the walk alone, so a walk that fails can be repeated step by step.
    const numbers = numbersFrom(walk * 7919);
    // The numbers are below 1, so the index stays within the list: 0.178 of eight parts gives
    // index 1, which is "when". An empty list gives undefined in spite of the cast, hence the
    // checks of row below.
    const oneOf = <Item>(list: readonly Item[]) => list[Math.floor(numbers.next().value * list.length)] as Item;
    const said: string[] = [];
    for (let step = 0; step < 40; step++) {
      const { menu } = builder;
      if (!menu.part) menu.open(oneOf(parts));
      // Reading the rows is what asks for a list. After the wait they are read again, now with the
      // answer.
      void menu.rows;
      await settled();
      const row = oneOf(menu.rows.filter(({ isDisabled }) => !isDisabled));
      said.push(`${menu.part} ${menu.state.pane} ${row?.label}`);
      if (menu.content.form === 'schedule' && menu.state.schedule) {
        const every = oneOf(['hour', 'day', 'days', 'week', 'month'] as const);
        menu.set({ schedule: { ...menu.state.schedule, every } });
        menu.useSchedule();
        // No day is ever chosen here, so this frequency is refused and the pane stays open until
        // the close below.
        if (every === 'days') expect(menu.state.invalid).toBe('days');
        menu.close();
      } else if (menu.content.form === 'ask') {
        menu.set({ words: 'prices' });
        menu.useAsked();
      } else if (menu.content.form === 'describe') {
        menu.set({ words: 'about prices' });
        await menu.useDescribe();
      } else if (menu.content.form === 'action') menu.close();
      else if (row) row.choose();
      else menu.close();
      await settled();

      const { copy, todo } = builder;
      const story = `${walk}: ${said.join(' > ')}\n${JSON.stringify(copy)}`;
      const shape = savedAutomation.safeParse(payload(copy, 'UTC'));
      // With nothing left to do, the payload must pass the schema. The check of the mode further
      // down goes the other way: what the mode cannot do must show up as something to do.
      if (!todo) expect(shape.error, story).toBeUndefined();
      if (!todo) saved++;
      if (copy.in) expect(placeFits(copy, copy.in, around.catalogue), story).toBe(true);
      const mode = modeOf(copy);
      if (copy.make.type && !modeCan(copy, mode, around.catalogue).can) expect(todo, story).toBeDefined();
      reached.add(`${mode} ${copy.in?.mode} ${copy.when?.kind}`);
    }
  }
  // Of the 2400 steps enough must end complete and in different states, or the checks above would
  // pass for want of cases.
  expect(saved).toBeGreaterThan(100);
  expect(reached.size).toBeGreaterThan(20);
});

test('an answer to a save belongs to the copy that was sent, and what changed meanwhile is still to be saved', async () => {
  let answer = (_: never) => {};
  // The test holds the resolve and so decides when the save is answered. It calls answer without
  // waiting first, so save has to reach the service before its own first wait.
  const { around } = aroundOf({ save: () => new Promise<never>((resolve) => (answer = resolve)) });
  const builder = new AutomationBuilder(whole, around);
  const saving = builder.save();
  builder.changeMake({ prompt: 'Her week' });
  builder.change({ ...builder.copy, name: 'Mine' });
  const other = new AutomationBuilder(whole, around);
  answer({ automation: { ...whole, id: 'a', name: 'Named', active: false } } as never);
  await saving;
  // The id comes from the answer, but the name "Named" gives way to the one typed after sending.
  expect(builder.copy).toMatchObject({ id: 'a', name: 'Mine', make: { prompt: 'Her week' } });
  expect(builder.isChanged).toBe(true);
  // Both builders began with the same object, which the answer must not have changed.
  expect(other.copy.id).toBeUndefined();
});

test('turning on saves first, and a switch that is refused turns back', async () => {
  const { around, asked, finished } = aroundOf();
  const builder = new AutomationBuilder(whole, around);
  // Two calls at once, as from a double click, must lead to one save and one toggle.
  await Promise.all([builder.turnOn(), builder.turnOn()]);
  expect(asked.map(({ name }) => name)).toEqual(['save', 'toggle']);
  expect(finished).toEqual(['new']);
  const refusing = aroundOf({ toggle: () => Promise.reject(new Error('Connect Mail. Then turn the automation on.')) });
  const kept = new AutomationBuilder({ ...whole, id: 'a', active: false }, refusing.around);
  await kept.toggle();
  expect(kept.copy.active).toBe(false);
  expect(kept.status).toMatchObject({ error: /^Connect Mail/, fix: { label: 'Connect Mail' } });
});

test('a new name alone is saved at once; with other changes it waits', async () => {
  const { around, asked } = aroundOf();
  const builder = new AutomationBuilder({ ...whole, id: 'a', name: 'Old' }, around);
  // An empty name is sent as well, and the service answers with one of its own.
  builder.change({ ...builder.copy, name: '' });
  await builder.saveTitle();
  expect(builder.copy.name).toBe('Named');
  expect(builder.isChanged).toBe(false);
  builder.changeMake({ prompt: 'Other' });
  builder.change({ ...builder.copy, name: 'New' });
  await builder.saveTitle();
  // Still the one call from before: the changed prompt keeps the second name from being sent
  // alone.
  expect(asked).toHaveLength(1);
});

const mailbox: Automation = automationOf({
  when: daily,
  sourceApp: 'mail',
  in: { mode: 'board', boardId: 'plan' },
  make: { type: 'kanban', read: { query: 'latest' }, build: 'place', place: { fields: {} } },
});

test('what is needed before saving is named, and leads to its field', async () => {
  const { around, asked } = aroundOf();
  const builder = new AutomationBuilder(mailbox, around);
  // The required slot "title" comes with the answer to placefields, so turnOn can name it only
  // after this wait.
  await settled();
  await builder.turnOn();
  expect(builder.status).toMatchObject({ error: 'Pick a field for title.', at: { at: 'place', key: 'title' } });
  builder.change({ ...builder.copy, then: { app: 'mail', action: 'send', config: {}, auto: false } });
  await builder.turnOn();
  expect(builder.status.error).toBe('Add recipient for the last step.');
  expect(builder.menu).toMatchObject({ part: 'then', state: { pane: 'action' } });
  const watching = new AutomationBuilder({ ...whole, when: { kind: 'app', app: 'chat', event: 'arrives' }, sourceApp: 'chat' }, around);
  await watching.turnOn();
  expect(watching.status.error).toBe('Pick the Chat place it watches first.');
  expect(watching.menu.state.pick).toMatchObject({ purpose: 'watch', chain: ['channels'] });
  // An automation that is already on is held to the same rule by a plain save, not only when it is
  // turned on.
  const working = new AutomationBuilder({ ...watching.copy, id: 'on', active: true }, around);
  await working.save();
  expect(working.status.error).toBe('Pick the Chat place it watches first.');
  expect(asked.some(({ name }) => name === 'save')).toBe(false);
});

test('what a paused automation names as gone is picked anew at once, else its first open part shows', () => {
  const { around } = aroundOf();
  const when = { kind: 'app', app: 'chat', event: 'arrives', watch: { id: 'c1', name: 'News' } } as const;
  const pausedReason = 'The channel “News” is no longer there. Pick another one.';
  const watching = new AutomationBuilder({ ...whole, when, sourceApp: 'chat', pausedReason }, around);
  watching.mend();
  expect(watching.menu).toMatchObject({ part: 'when', state: { pick: { purpose: 'watch', chain: ['channels'] } } });
  // Here the reason names nothing to watch, and the missing place is the first open part.
  const homeless = new AutomationBuilder({ ...whole, in: null, pausedReason: 'The board is gone.' }, around);
  homeless.mend();
  expect(homeless.menu).toMatchObject({ part: 'in', state: { pane: 'root' } });
});

test('each watched thing has fields of its own, and after a lost connection they are asked for again', async () => {
  const placefields = vi
    .fn()
    .mockRejectedValueOnce(new Error('Lost'))
    .mockResolvedValue({ options: { ok: true, fields: [], slots: [] } });
  const { around } = aroundOf({ placefields });
  const row = { kind: 'app', app: 'base', event: 'changes', watch: { id: 'first', name: 'First' } } as const;
  const builder = new AutomationBuilder(
    { ...mailbox, when: row, sourceApp: 'base', make: { ...mailbox.make, read: { query: 'latest' } } },
    around,
  );
  await settled();
  expect(builder.placeOptions?.error).toBe('Lost');
  builder.change({ ...builder.copy, when: { ...row, watch: { id: 'second', name: 'Second' } } });
  await settled();
  builder.change({ ...builder.copy, when: row });
  await settled();
  // The second "first" shows that a failed answer is not kept for that watched thing.
  expect(placefields.mock.calls.map(([{ watch }]) => watch)).toEqual(['first', 'second', 'first']);
  expect(builder.placeOptions?.value?.ok).toBe(true);
});

test('a search waits for the last letter, and Back goes up one level', async () => {
  vi.useFakeTimers();
  const { around, asked } = aroundOf();
  const builder = new AutomationBuilder(whole, around);
  const { menu } = builder;
  // The level above comes first, so the chain is teams, then channels.
  const app = { ...around.catalogue.apps[0], pickers: [{ id: 'channels', name: 'channel', levels: ['teams'] }] } as never;
  menu.open('when');
  menu.startPick(app, 'channels', 'watch');
  void menu.rows;
  await vi.runAllTimersAsync();
  // No timer runs between the two searches, so only "ab" is asked for.
  for (const search of ['a', 'ab']) {
    menu.set({ search });
    void menu.rows;
  }
  await vi.runAllTimersAsync();
  const searches = () =>
    asked
      .map(({ fields }) => fields)
      .map((fields) => Object(fields))
      .map(({ picker, parent, q }) => `${picker} ${parent} ${q}`);
  expect(searches()).toEqual(['teams  ', 'teams  ab']);
  menu.choose(menu.rows[0]);
  void menu.rows;
  // The next level is asked for at once, with the chosen item as its parent, as nothing is being
  // searched.
  expect(searches().at(-1)).toBe('channels one ');
  // Three steps back lead from the channels to the teams, from there to the root pane, and from
  // the root to a closed menu.
  menu.back();
  expect(menu.state.pick?.parents).toEqual([]);
  menu.back();
  expect(menu.state.pane).toBe('root');
  menu.back();
  expect(menu.part).toBeNull();
  vi.useRealTimers();
});
