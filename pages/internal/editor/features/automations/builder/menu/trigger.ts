/*
 * Gathers what can start the automation: events of the app it reads, events of Quazel, a set time
 * or a press of Run, and last the other sources it could start from. Each kind has a function that
 * returns rows already matched against the search, so a kind without matches loses its heading
 * too. A choice that is complete finishes with the new trigger, while a set time opens the
 * schedule and an event with a place to watch goes on to the picker.
 */
import { type App, type AppEvent, appEventOf } from '#contract/automations/catalogue.ts';
import { setWhen } from '#contract/automations/choices.ts';
import type { Trigger } from '#contract/automations/record.ts';
import { scheduleText } from '#contract/automations/schedule.ts';
import { fromOf, readApp } from '#contract/automations/source.ts';
import { eventText } from '#contract/automations/wordings.ts';
import { withSmallFirst } from '#contract/automations/words.ts';
import type { PartMenu } from '../PartMenu.ts';
import { groupsWithRows, type MenuContent, type MenuRow } from './MenuContent.ts';
import { sourceGroups } from './source.ts';

/** The menu for what starts the automation: a time, or an event of an app. */
export function triggerMenu(menu: PartMenu): MenuContent {
  const { copy, around, state } = menu;
  if (state.pane === 'schedule') return { title: 'At a set time', picture: { icon: 'clock' }, form: 'schedule', groups: [] };
  const app = readApp(copy, around.catalogue);
  const isQuazel = fromOf(copy)?.kind === 'quazel';
  // The same function runs twice, once for rare and once for frequent events. Without an app both
  // lists are empty.
  const [events, often] = app ? [appEventRows(menu, app, false), appEventRows(menu, app, true)] : [[], []];
  // In the last part a group's own heading wins over "Start from something else", as it is spread
  // later. The heading is therefore seen only if the group without one, with Quazel's own sources,
  // comes first.
  return {
    title: 'When it runs',
    placeholder: 'Search what can start it',
    hasMoreApps: true,
    groups: groupsWithRows(
      { ...(app && { heading: `When something happens in ${app.name}` }), rows: events },
      { heading: 'Happens often', help: 'Each time is a run.', rows: often },
      { heading: 'When something happens in Quazel', rows: isQuazel ? quazelRows(menu) : [] },
      { ...((app || isQuazel) && { heading: 'Or at your own time' }), rows: timeRows(menu) },
      ...sourceGroups(menu, true).map((group, index) => (index === 0 ? { heading: 'Start from something else', ...group } : group)),
    ),
  };
}

function timeRows(menu: PartMenu): MenuRow[] {
  const { copy, around, builder } = menu;
  const { when } = copy;
  const isSchedule = when?.kind === 'schedule';
  // The schedule that the builder holds is of use only while something else is the trigger;
  // otherwise the first row already shows the one in force.
  const before = isSchedule ? undefined : builder.schedule;
  const rows: MenuRow[] = [
    {
      label: 'At a set time',
      sub: isSchedule ? scheduleText(when) : 'Like every Monday at 9am',
      picture: { icon: 'clock' },
      isSelected: isSchedule,
      isDeeper: true,
      // Opens with the schedule in force, else with the one from before, else with none.
      choose: () => menu.openSchedule(isSchedule ? when : before),
    },
    {
      label: 'Only when I press Run',
      picture: { icon: 'hand-stop' },
      isSelected: when?.kind === 'manual',
      choose: () => menu.finish(setWhen(copy, { kind: 'manual' }, around.catalogue)),
    },
  ];
  if (before) {
    const label = scheduleText(before);
    rows.push({
      label,
      sub: 'As it was before',
      picture: { icon: 'history' },
      choose: () => menu.finish(setWhen(copy, before, around.catalogue)),
    });
  }
  return rows.filter(({ label }) => menu.finds(label));
}

function appEventRows(menu: PartMenu, app: App, isOften: boolean): MenuRow[] {
  const { copy, around } = menu;
  // Set only if the trigger belongs to this very app, so the rows of another app are not marked.
  const current = copy.when?.kind === 'app' && copy.when.app === app.id ? copy.when : undefined;
  const row = (event: AppEvent): MenuRow => {
    const { id, label, watch, often = false, available = true } = event;
    const mine = current?.event === id ? current : undefined;
    const isOut = app.connected !== false && !available;
    // While connected is false, no place is asked for: the choice finishes at once and the row
    // does not show as leading deeper.
    const watches = watch !== undefined && app.connected !== false;
    // The chosen event with a place describes itself in full; without one, a frequent event gets
    // the remark on how often it happens.
    const sub = mine?.watch ? withSmallFirst(eventText(mine, around.catalogue)) : often ? 'Many times a day in a busy team' : '';
    const choose = () => {
      // Choosing the event in use again keeps its config and its place; another event starts with
      // neither.
      const when: Trigger = mine ?? { kind: 'app', app: app.id, event: id, config: {}, watch: null };
      const next = setWhen(copy, when, around.catalogue);
      if (!watches) return menu.finish(next);
      // The event must be in the automation before the picker opens, since the picker looks there
      // for the place being watched and for whether any place will do.
      menu.builder.change(next);
      menu.startPick(app, watch.picker, 'watch');
    };
    return {
      label: `When ${label}`,
      sub,
      picture: { app: app.id },
      isSelected: mine !== undefined,
      isDisabled: isOut,
      isDeeper: watches,
      choose,
      note: isOut ? 'Not on this connection' : app.connected === false ? 'Connect it later' : undefined,
    };
  };
  const isCurrent = ({ id }: AppEvent) => appEventOf(around.catalogue, copy.when)?.id === id && current !== undefined;
  // A retired event is hidden unless it is the one in use, so an automation that has it still
  // shows its trigger. A missing often counts as false, which puts an event in exactly one of the
  // two lists.
  const shown = app.events.filter((event) => (!event.retired || isCurrent(event)) && (event.often ?? false) === isOften);
  return shown.map(row).filter(({ label }) => menu.finds(label));
}

function quazelRows(menu: PartMenu): MenuRow[] {
  const { copy, around } = menu;
  return around.catalogue.quazelEvents.flatMap(({ id, label }) => {
    const when = { kind: 'quazel', event: id } as const;
    const isSelected = copy.when?.kind === 'quazel' && copy.when.event === id;
    // The row shows this sentence, while the search looks at the event's label.
    const text = eventText(when, around.catalogue);
    const choose = () => menu.finish(setWhen(copy, when, around.catalogue));
    return menu.finds(label) ? { label: text, picture: 'quazel' as const, isSelected, choose } : [];
  });
}
