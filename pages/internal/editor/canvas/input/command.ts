import { type Command as CommandOf, keyTable } from '#common/widgets/command.ts';
import type { Menu } from '../../features/Feature.ts';
import type { EditorController } from '../EditorController.ts';
import type { Keys, KeyTables } from './keyboard.ts';

/** A command that the user can give in the window. */
export interface EditorCommand<Editor = EditorController> extends CommandOf<Editor> {
  /** When its keys work; without this while the user edits. */
  readonly works?: keyof KeyTables;
  /** The menu that lists a feature's command. Those of the canvas stand in `selectionCommands` and `pageCommands`. */
  readonly menu?: Menu;
}

export function keysOf<Editor>(commands: Iterable<EditorCommand<Editor>>): Partial<KeyTables<Editor>> {
  const tables: { -readonly [Table in keyof KeyTables]?: Keys<Editor> } = {};
  for (const command of commands) {
    const { works = 'editing' } = command;
    tables[works] = { ...tables[works], ...keyTable([command]) };
  }
  return tables;
}
