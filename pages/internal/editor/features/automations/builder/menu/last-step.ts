/*
 * Offers the actions of the apps as a step after the result, in one group per app. Choosing an
 * action does not finish the menu: it moves to the 'action' pane with a step in the state, and
 * that pane looks up the app and the action again by the ids in the step.
 */
import type { App, AppAction } from '#contract/automations/catalogue.ts';
import { withCapitalFirst } from '#contract/automations/words.ts';
import type { PartMenu } from '../PartMenu.ts';
import { groupsWithRows, type MenuContent, type MenuRow } from './MenuContent.ts';

/** The menu for what is sent once the result is made. */
export function lastStepMenu(menu: PartMenu): MenuContent {
  const { copy, around, state } = menu;
  const { apps } = around.catalogue;
  if (state.pane === 'action') {
    const app = apps.find(({ id }) => id === state.step?.app);
    const action = app?.actions.find(({ id }) => id === state.step?.action);
    const title = action ? withCapitalFirst(action.label) : 'This is no longer there';
    return { title, ...(app && { picture: { app: app.id } }), form: 'action', groups: [] };
  }
  // An action with no list of types, or an empty one, suits them all, and as long as no type is
  // set the list is not looked at.
  const suits = ({ hidden, makes }: AppAction) => !hidden && (!makes?.length || !copy.make.type || makes.includes(copy.make.type));
  const row = (app: App, { id, label, available = true }: AppAction): MenuRow => {
    const mine = copy.then?.app === app.id && copy.then.action === id ? copy.then : undefined;
    // An app whose connected is false keeps its rows open, even where available is false.
    const isOut = app.connected !== false && !available;
    return {
      label: withCapitalFirst(label),
      picture: { app: app.id },
      isSelected: mine !== undefined,
      isConnected: app.connected,
      isDeeper: true,
      isDisabled: isOut,
      note: isOut ? 'Not on this connection' : undefined,
      // The step in use is passed on with its config; any other action starts with an empty one.
      choose: () => menu.go('action', { step: mine ?? { app: app.id, action: id, config: {}, auto: false } }),
    };
  };
  const groups = apps.map((app) => ({
    heading: app.name,
    rows: app.actions
      .filter(suits)
      .filter(({ label }) => menu.finds(`${label} ${app.name}`))
      .map((action) => row(app, action)),
  }));
  // Takes the step away, so it is listed only while there is one.
  const none: MenuRow = { label: 'Nothing more', picture: { icon: 'x' }, choose: () => menu.finish({ ...copy, then: null }) };
  return {
    title: 'And then',
    placeholder: 'Search what it can do then',
    groups: groupsWithRows({ rows: copy.then && menu.finds(none.label) ? [none] : [] }, ...groups),
    hasMoreApps: true,
  };
}
