/*
 * Stands in for the page around a builder, so that tests need neither a service nor a window.
 * aroundOf lays the answers of a test over the usual ones, and call looks them up by name. What
 * was asked and what was finished is collected in two arrays, which the test gets back beside the
 * around itself.
 */
import type { AutomationAnswers, AutomationCall, KeptAutomation } from '#contract/automations/calls.ts';
import { exampleCatalogue } from '#contract/automations/catalogue.fixture.ts';
import type { Catalogue, PickedItem } from '#contract/automations/catalogue.ts';
import { type Around, Lists } from './Around.ts';

/**
 * The parameter is never so that answers with different fields fit into one table; call casts them
 * back before use.
 */
type Answers = { [Name in AutomationCall]?: (fields: never) => AutomationAnswers[Name] | Promise<AutomationAnswers[Name]> };

const items: readonly PickedItem[] = [
  { id: 'one', name: 'One', fields: { team: 'red', topic: 'prices' } },
  { id: 'two', name: 'Two' },
];

/** The user is signed in to each of the apps. */
const catalogue: Catalogue = { ...exampleCatalogue, apps: exampleCatalogue.apps.map((app) => ({ ...app, connected: true })) };

/** What a service could answer, which a test changes. */
const usual: Answers = {
  pick: () => ({ items }),
  boards: () => ({ boards: [{ id: 'plan', title: 'Plan', space: 'Research', icon: '' }] }),
  frames: () => ({ frames: exampleCatalogue.types.map(({ id }) => ({ id: `the-${id}`, title: `Our ${id}`, type: id })) }),
  fields: () => ({ fields: [] }),
  onlycolumns: () => ({ columns: [{ id: 'state', name: 'State', options: ['Done'] }] }),
  listfromwords: () => ({ read: { query: 'latest' } }),
  placefields: () => ({
    options: {
      ok: true,
      fields: [{ path: 'subject', label: 'Subject' }],
      slots: [{ key: 'title', label: 'Title', required: true }],
      defaults: {},
    },
  }),
  // An id and a name that were sent are kept; otherwise they become "new" and "Named". The answer
  // is turned off in either case, so turning on takes a toggle as well.
  save: ({ automation }: { automation: KeptAutomation }) => ({
    automation: { ...automation, id: automation.id ?? 'new', name: automation.name || 'Named', active: false, runs: [] },
  }),
  toggle: ({ id, active }: { id: string; active: boolean }) => ({ automation: { id, active } as KeptAutomation }),
};

/** A page without a service. `asked` has the calls in their order. */
export function aroundOf(changed: Answers = {}, parts: Partial<Around> = {}) {
  const answers = { ...usual, ...changed };
  const asked: { readonly name: string; readonly fields: unknown }[] = [];
  const finished: string[] = [];
  const around: Around = {
    catalogue,
    appCategories: [],
    board: { id: 'here', title: 'Here' },
    timezone: 'UTC',
    usage: undefined,
    models: [],
    targets: [{ spaceid: 'mine', title: 'Private boards', gid: 'private' }],
    bridge: { isOffered: true, isConnected: false, agent: '', isAwaited: false, connect: async () => false },
    lists: new Lists(() => {}),
    call: async (name, fields) => {
      // Noted before the answer is looked up, so a refused call is in the list too. As the
      // function is async, an answer that throws becomes a rejection.
      asked.push({ name, fields });
      return (answers[name] as (fields: unknown) => never)(fields);
    },
    redraw() {},
    find: () => undefined,
    keep() {},
    tellAddress() {},
    run: async () => {},
    finish: ({ id }) => finished.push(id),
    ...parts,
  };
  return { around, asked, finished };
}
