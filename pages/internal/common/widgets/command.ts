import { html, nothing, type TemplateResult } from 'lit';
import { type IconName, icon } from '../icons.ts';
import { ctrl } from '../utils/platform.ts';
import { leaveControl } from './canvas-focus.ts';
import type { MenuAction } from './menu.ts';

/**
 * A command that the user can give to a `Subject` by a key, in a menu or with a button. Its keys, entries and buttons follow from this
 * record.
 */
export interface Command<Subject> {
  /** One that switches something says what it does now. */
  readonly label: string | ((subject: Subject) => string);
  readonly icon?: IconName | ((subject: Subject) => IconName);
  /** The keys as `keyName` has them: "Ctrl+Shift+g". Menus show the first. */
  readonly keys?: readonly string[];
  /** A key that menus show, and that is heard elsewhere. */
  readonly shownKey?: string;
  /** Whether menus list it now; without this they always do. Its keys leave that to the work. */
  readonly isOffered?: (subject: Subject) => boolean;
  /** Whether there is nothing to do it to now, so that menus show it greyed. */
  readonly isIdle?: (subject: Subject) => boolean;
  /** Given, it switches something that is on or off now, or of which some is on. */
  readonly isOn?: (subject: Subject) => boolean | undefined;
  readonly run: (subject: Subject) => unknown;
}

/** The work of each key. */
export const keyTable = <Subject>(commands: readonly Command<Subject>[]): Readonly<Record<string, Command<Subject>['run']>> =>
  Object.fromEntries(commands.flatMap(({ keys = [], run }) => keys.map((key) => [key, run])));

/** What keys do, for the list of them. */
export interface ListedKey {
  readonly label: string;
  readonly keys: readonly string[];
}

/** The commands that have a key, as they are called now. */
export const listKeys = <Subject>(commands: Iterable<Command<Subject>>, subject: Subject): ListedKey[] =>
  [...commands].flatMap(({ label, keys = [], shownKey }) =>
    shownKey || keys.length > 0
      ? { label: typeof label === 'string' ? label : label(subject), keys: shownKey ? [shownKey, ...keys] : keys }
      : [],
  );

/** The menu entry of a command; false when it is not offered. */
export function commandItem<Subject>(command: Command<Subject>, subject: Subject): MenuAction | false {
  const action = offeredAction(command, subject);
  return action && { ...action, ...(command.isOn && { checked: command.isOn(subject) === true }) };
}

function offeredAction<Subject>(command: Command<Subject>, subject: Subject): MenuAction | false {
  const { label, icon, keys, shownKey, isOffered, isIdle, run } = command;
  if (isOffered?.(subject) === false) return false;
  const key = shownKey ?? keys?.[0];
  return {
    label: typeof label === 'string' ? label : label(subject),
    ...(icon && { icon: typeof icon === 'string' ? icon : icon(subject) }),
    ...(key && { shortcut: shortcutOf(key) }),
    ...(isIdle && { disabled: isIdle(subject) }),
    run: () => run(subject),
  };
}

/** The toolbar button of a command, whose tooltip names the key; nothing when it is not offered. */
export function commandButton<Subject>(command: Command<Subject>, subject: Subject): TemplateResult | typeof nothing {
  const action = offeredAction(command, subject);
  if (!action) return nothing;
  const { label, icon: sign, shortcut, disabled = false, run } = action;
  const press = ({ currentTarget }: Event) => {
    run?.();
    if (command.isOn) leaveControl(currentTarget);
  };
  return html`<button
    type="button"
    class="qz-tool"
    aria-label=${label}
    title=${shortcut ? `${label} (${shortcut.replace('SHIFT', 'Shift')})` : nothing}
    aria-pressed=${command.isOn ? (command.isOn(subject) ?? 'mixed') : nothing}
    ?disabled=${disabled}
    @click=${press}
  >
    ${sign && icon(sign)}
  </button>`;
}

/** How a menu names a key: "Ctrl+SHIFT+G" and "Ctrl+Up". A tooltip writes "Shift". */
function shortcutOf(key: string): string {
  const named = key
    .replace('ArrowUp', 'Up')
    .replace('ArrowDown', 'Dn')
    .replace('Shift', 'SHIFT')
    .replace('Delete', 'Del')
    .replace('Escape', 'Esc');
  const shown = named.replace(/[a-z]$/, (letter, at) => (at === 0 || named[at - 1] === '+' ? letter.toUpperCase() : letter));
  return shown.startsWith('Ctrl+') ? ctrl(shown.slice('Ctrl+'.length)) : shown;
}
