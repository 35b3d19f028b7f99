/*
 * Builds the groups of sources for two menus: its own, and that of the trigger, which puts them
 * below its rows. The flag staysInWhen tells the two apart and decides both what is listed and
 * where a choice leads. appGroups only sorts apps under headings; its callers supply the test for
 * the front group and the way to make a row.
 */
import type { App } from '#contract/automations/catalogue.ts';
import { pickFrom } from '#contract/automations/choices.ts';
import { type AutomationSource, fromOf } from '#contract/automations/source.ts';
import type { PartMenu } from '../PartMenu.ts';
import { groupsWithRows, type MenuContent, type MenuGroup, type MenuRow } from './MenuContent.ts';

/** The menu for what the automation starts from and reads. */
export function sourceMenu(menu: PartMenu): MenuContent {
  return { title: 'What it starts from', placeholder: 'Search apps', groups: sourceGroups(menu), hasMoreApps: true };
}

/** The sources that a part can be taken from. With `staysInWhen` the menu of the trigger stays open around them. */
export function sourceGroups(menu: PartMenu, staysInWhen = false): MenuGroup[] {
  const from = fromOf(menu.copy);
  // For apps the kind is not enough, the app must match too. With no source yet, nothing is
  // chosen.
  const isChosen = (source: AutomationSource) =>
    from?.kind === source.kind && (from.kind !== 'app' || source.kind !== 'app' || from.app === source.app);
  const row = (
    label: string,
    sub: string,
    picture: MenuRow['picture'],
    source: AutomationSource,
    more: Partial<MenuRow> = {},
  ): MenuRow => ({
    label,
    sub,
    picture,
    isSelected: isChosen(source),
    ...more,
    // Comes after the extras, so they cannot replace what a choice does.
    choose: () => choose(menu, source, staysInWhen),
  });
  const own = [
    row('Quazel', 'Something that happens on your boards', 'quazel', { kind: 'quazel' }),
    row('No app', 'Only your instructions', { icon: 'clock' }, { kind: 'none' }),
  ].filter(({ label }) => menu.finds(label) && !(staysInWhen && label === 'No app'));
  const apps = menu.around.catalogue.apps.filter(({ name }) => menu.finds(name));
  const groups = appGroups(
    menu,
    apps,
    'Your apps',
    ({ connected = false }) => connected,
    (app) => row(app.name, '', { app: app.id }, { kind: 'app', app: app.id }, { isConnected: app.connected }),
  );
  // Around the trigger's rows the source in use is left out, here and among the own rows below. A
  // group that this empties is dropped at the end.
  const rows = staysInWhen ? groups.map((group) => ({ ...group, rows: group.rows.filter(({ isSelected }) => !isSelected) })) : groups;
  return groupsWithRows({ rows: staysInWhen ? own.filter(({ isSelected }) => !isSelected) : own }, ...rows);
}

function choose(menu: PartMenu, source: AutomationSource, staysInWhen: boolean): void {
  const copy = pickFrom(menu.copy, source, menu.around.catalogue);
  // From the source menu, an automation that still has a trigger after the change is finished; one
  // without a trigger is saved to the builder and the menu for it opens. From the trigger's menu
  // the change is followed by a return to the root pane, where the triggers of the new source can
  // be listed.
  if (!staysInWhen && copy.when) return void menu.finish(copy);
  menu.builder.change(copy);
  if (staysInWhen) menu.go('root');
  else menu.open('when');
}

/** The apps in front under one heading, the others by their categories. */
export function appGroups(
  { around: { appCategories } }: PartMenu,
  apps: readonly App[],
  frontLabel: string,
  inFront: (app: App) => boolean,
  row: (app: App) => MenuRow,
): MenuGroup[] {
  // Keeps an app in front from showing a second time under its category.
  const others = apps.filter((app) => !inFront(app));
  // An app with a category that is not in the list goes under "More apps"; without this test it
  // would be in no group.
  const isKnown = ({ category }: App) => appCategories.some(({ id }) => id === category);
  return groupsWithRows(
    { heading: frontLabel, rows: apps.filter(inFront).map(row) },
    ...appCategories.map(({ id, label }) => ({ heading: label, rows: others.filter(({ category }) => category === id).map(row) })),
    { heading: 'More apps', rows: others.filter((app) => !isKnown(app)).map(row) },
  );
}
