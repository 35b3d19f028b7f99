import type { IconName } from '#common/icons.ts';
import { ctrl } from '#common/utils/platform.ts';
import type { MenuAction } from '#common/widgets/menu.ts';
import type { Menu } from '../../features/Feature.ts';
import type { EditorController } from '../EditorController.ts';
import type { Keys, KeyTables } from './keyboard.ts';

/** One thing that the user can do, by a key, in a menu, or both. Its keys and its entries follow from this record. */
export interface Command<Editor = EditorController> {
  readonly label: string;
  readonly icon?: IconName;
  /** As `Keys` names them: "Ctrl+Shift+g". Menus show the first. */
  readonly keys?: readonly string[];
  /** A key that menus show, and that is heard elsewhere. */
  readonly shownKey?: string;
  /** When its keys work; without this while the user edits. */
  readonly works?: keyof KeyTables;
  /** The menu that lists it. */
  readonly menu?: Menu;
  /** Whether menus list it now; without this they always do. Its keys leave that to the work. */
  readonly isOffered?: (editor: Editor) => boolean;
  /** There is nothing to do it to now, so menus show it greyed. */
  readonly isIdle?: (editor: Editor) => boolean;
  readonly run: (editor: Editor) => unknown;
}

export function keysOf<Editor>(commands: Iterable<Command<Editor>>): Partial<KeyTables<Editor>> {
  const tables: { -readonly [Table in keyof KeyTables]?: Keys<Editor> } = {};
  for (const { keys = [], works = 'editing', run } of commands) {
    tables[works] = { ...tables[works], ...Object.fromEntries(keys.map((key) => [key, run])) };
  }
  return tables;
}

/** Its entry in a menu, which leaves out what is not offered. */
export function itemOf<Editor>(
  { label, icon, keys, shownKey, isOffered, isIdle, run }: Command<Editor>,
  editor: Editor,
): MenuAction | false {
  if (isOffered?.(editor) === false) return false;
  const key = shownKey ?? keys?.[0];
  return {
    label,
    ...(icon && { icon }),
    ...(key && { shortcut: shortcutOf(key) }),
    ...(isIdle && { disabled: isIdle(editor) }),
    run: () => run(editor),
  };
}

/** How a menu names a key: "Ctrl+SHIFT+G" and "Ctrl+Up". */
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
