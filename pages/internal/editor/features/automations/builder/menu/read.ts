/*
 * Lists what can be read from the app that the automation uses: what its trigger passes on, the
 * app's queries, and a description in the user's own words. The trigger's item finishes at once, a
 * query goes through menu.startQuery, and the description has a pane of its own. The panes 'ask'
 * and 'describe' have no rows, only a title, a picture and the form to show.
 */
import { type AppQuery, appEventOf } from '#contract/automations/catalogue.ts';
import { setRead } from '#contract/automations/choices.ts';
import { readApp } from '#contract/automations/source.ts';
import { withCapitalFirst } from '#contract/automations/words.ts';
import type { PartMenu } from '../PartMenu.ts';
import { groupsWithRows, type MenuContent, type MenuRow } from './MenuContent.ts';

/** The menu for what the automation reads from the app. */
export function readMenu(menu: PartMenu): MenuContent {
  const { copy, around, state } = menu;
  const app = readApp(copy, around.catalogue);
  if (!app) return { title: 'What it reads', groups: [] };
  const picture = { app: app.id };
  if (state.pane === 'ask') return { title: state.query?.name ?? '', picture, form: 'ask', groups: [] };
  if (state.pane === 'describe') return { title: 'In your own words', picture, form: 'describe', groups: [] };
  const { read, source } = copy.make;
  const passedOn = appEventOf(around.catalogue, copy.when)?.reads;
  // Exact items come from a list, or with an event.
  const isOffered = ({ isListed = false }: AppQuery) => isListed || !menu.isExact || copy.when?.kind === 'app';
  // What is read may be null, a query or the event itself, so the kind is tested before the ids
  // are compared.
  const rows: MenuRow[] = app.queries.filter(isOffered).map((query) => ({
    label: query.name,
    sub: query.line ?? '',
    picture,
    isDeeper: Boolean(query.pick || query.ask),
    isSelected: read !== null && 'query' in read && read.query === query.id,
    choose: () => menu.startQuery(query),
  }));
  const event: MenuRow[] = passedOn
    ? [
        {
          label: withCapitalFirst(passedOn.say),
          sub: 'What has started it',
          picture: { icon: 'bolt' },
          isSelected: read !== null && 'fromEvent' in read,
          choose: () => menu.finish(setRead(copy, { fromEvent: true }, around.catalogue)),
        },
      ]
    : [];
  // The words are kept in source, apart from read, so this row is selected by whether that text is
  // empty.
  const described: MenuRow = {
    label: 'Say it in your own words',
    sub: source,
    picture: { icon: 'writing' },
    isDeeper: true,
    isSelected: source !== '',
    // Passes on the present words, so the pane can start from them.
    choose: () => menu.go('describe', { words: source }),
  };
  const found = (each: MenuRow) => menu.finds(each.label);
  return {
    title: `What it reads from ${app.name}`,
    placeholder: `Search what ${app.name} has`,
    groups: groupsWithRows(
      { rows: event.filter(found) },
      { heading: `From ${app.name}`, rows: rows.filter(found) },
      { rows: [described].filter(found) },
    ),
  };
}
