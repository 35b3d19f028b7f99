/*
 * Shows one level of an app's nested lists, such as a place and then something within it. The
 * state holds the way down so far in parents, and each choice goes to menu.pickItem, which gets
 * the item whatever the level. The rows come from around.lists, which is given a key and the call
 * that fetches them.
 */
import { appEventOf } from '#contract/automations/catalogue.ts';
import { setWatch } from '#contract/automations/choices.ts';
import { withCapitalFirst } from '#contract/automations/words.ts';
import type { PartMenu } from '../PartMenu.ts';
import { groupsWithRows, type MenuContent, type MenuRow } from './MenuContent.ts';

/** The menu of one level in an app's lists. */
export function pickMenu(menu: PartMenu): MenuContent {
  const { copy, around, state } = menu;
  const { pick, search } = state;
  if (!pick) return { title: '', groups: [] };
  const { app, chain, parents, purpose } = pick;
  // The number of parents is the index of the level to show: with one parent already picked,
  // chain[1] is asked for within that parent's id.
  const [picker = '', parent = '', q] = [chain[parents.length], parents.at(-1)?.id, search.trim()];
  const ask = async () => (await around.call('pick', { app: app.id, picker, parent, q })).items;
  // Holds all that the call sends, so two different questions do not share an entry.
  const key = JSON.stringify([app.id, picker, parent, q]);
  const { value = [], error, isLoading } = around.lists.picks.get(key, ask, q !== '');
  const { read } = copy.make;
  const chosen =
    purpose === 'watch' && copy.when?.kind === 'app' ? copy.when.watch?.id : read && 'query' in read ? read.value?.id : undefined;
  const isLast = parents.length === chain.length - 1;
  const rows = value.map(
    (item): MenuRow => ({
      label: item.name,
      picture: { app: app.id },
      isDeeper: !isLast,
      isSelected: isLast && purpose !== 'then' && item.id === chosen,
      choose: () => menu.pickItem(item),
    }),
  );
  const name = app.pickers.find(({ id }) => id === picker)?.name ?? 'place';
  // Offered only on the first level, for an event that allows it, and not during a search.
  const isAnyOpen = purpose === 'watch' && parents.length === 0 && appEventOf(around.catalogue, copy.when)?.watch?.any && !q;
  const any: MenuRow = {
    label: `Any ${name}`,
    picture: { icon: 'dots' },
    isSelected: chosen === undefined,
    choose: () => menu.finish(setWatch(copy, null, around.catalogue)),
  };
  // Only undefined means that there was no error; an error with an empty text gets the general
  // sentence.
  return {
    title: parents.at(-1)?.name ?? withCapitalFirst(name),
    picture: { app: app.id },
    placeholder: `Search in ${app.name}`,
    groups: groupsWithRows({ rows: isAnyOpen ? [any] : [] }, { rows }),
    isLoading,
    problem: error === undefined ? undefined : error || 'Could not get the list.',
  };
}
