/*
 * Collects the keys that work at this moment and shows them in a dialog, grouped under titles.
 * `keyGroups` reads the state of the editor, filters the commands by mode and drops titles with
 * nothing below them. `group` then merges entries with the same label into one row, and `keyWords`
 * turns each key into the signs of the platform. The groups are collected once, before the dialog
 * opens, so an open list does not follow later changes.
 */
import './key-list.css';
import { html } from 'lit';
import { IsMacPlatform } from '#common/utils/platform.ts';
import { type ListedKey, listKeys } from '#common/widgets/command.ts';
import { openDialog } from '#common/widgets/dialog.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { canvasCommands, zoomCommands } from '../../canvas/input/canvas-commands.ts';
import type { EditorCommand } from '../../canvas/input/command.ts';
import { movingCommands } from '../../canvas/input/keys.ts';
import { kindTitleOf } from '../../components/base/layers.ts';
import { isGroup } from '../../model/PropertyStore.ts';

/** Shows what keys do now: while somebody edits, or for those who only look, and in the component that is worked in or selected. */
export async function openKeyList(editor: EditorController): Promise<void> {
  const groups = await keyGroups(editor);
  await openDialog({
    title: 'Keyboard shortcuts',
    width: 760,
    closesOutside: true,
    body: () => html`<div class="key-list">${Object.entries(groups).map(([title, keys]) => group(title, keys))}</div>`,
  });
}

/** The browser does this itself. */
const ofWindow: readonly ListedKey[] = ['Ctrl++', 'Ctrl+-', 'Ctrl+0'].map((key) => ({
  label: 'Zoom the whole window, here and in fields and panels',
  keys: [key],
}));

/** The titles with what stands below them. */
export async function keyGroups(editor: EditorController): Promise<Readonly<Record<string, readonly ListedKey[]>>> {
  const { isEditing, keys, drawingKeys, inside, selectedItems } = editor;
  // A command without `works` counts as 'editing'. Those for 'viewing' pass only while nobody
  // edits, those for 'editing' only while somebody does, and 'always' passes in both.
  const works = ({ works = 'editing' }: EditorCommand) => works === 'always' || (works === 'viewing') !== isEditing;
  // Another editor may leave out some of them.
  const own = (commands: readonly EditorCommand[]) =>
    listKeys(
      commands.filter(
        (command) => works(command) && (command.shownKey || command.keys?.some((key) => keys[command.works ?? 'editing'][key])),
      ),
      editor,
    );
  const ofFeatures = editor.activeFeatures.flatMap(({ commands = [] }) => commands);
  // The drawing keys need the palette for their labels. While viewing it is not fetched, so no key
  // gets a label and the title "Drawing" falls away.
  const palette = isEditing ? await editor.use('componentList') : undefined;
  const drawn = Object.entries(drawingKeys).flatMap(([key, type]) => {
    const label = palette?.offered(type)?.l;
    return label ? { label, keys: [key] } : [];
  });
  // The component that is worked in comes first. Otherwise the selection counts only if it is a
  // single component, since two of them or a group have no one set of keys.
  const [only, other] = selectedItems;
  const component = inside ?? (only && !other && !isGroup(only) ? only : null);
  // The order of these entries is the order of the sections in the dialog.
  const groups = {
    ...(component?.listKeys && { [`Inside: ${kindTitleOf(component)}`]: component.listKeys() }),
    'Going about': own(movingCommands),
    Drawing: drawn,
    Tools: listKeys(
      [...ofFeatures.filter((command) => works(command) && command.isOffered?.(editor) !== false), ...editor.panelCommands],
      editor,
    ),
    View: [...own(Object.values(zoomCommands)), ...ofWindow],
    Editing: own(Object.values(canvasCommands)),
  };
  return Object.fromEntries(Object.entries(groups).flatMap(([title, keys]) => (keys.length > 0 ? [[title, keys]] : [])));
}

/** What several keys do alike has one row. */
function group(title: string, listed: readonly ListedKey[]): unknown {
  const row = (label: string) => {
    // Each command adds only its first key to the row, so further keys for the same command are
    // not shown.
    const keys = listed.filter((each) => each.label === label).map((each) => each.keys[0] ?? '');
    return html`<div><dt>${label}</dt><dd>${chipsOf(keys).map((chip) => html`<kbd class="qz-key">${chip}</kbd>`)}</dd></div>`;
  };
  // The set keeps each label once, at the place where it first occurs.
  return html`<section><h3>${title}</h3><dl>${[...new Set(listed.map(({ label }) => label))].map(row)}</dl></section>`;
}

/** The four arrows with the same other keys share one: "Alt+↑↓←→". */
function chipsOf(keys: readonly string[]): string[] {
  // Cutting off the arrow leaves what is held: "Alt+ArrowUp" and "Alt+ArrowLeft" both give "Alt+".
  // If all four keys leave the same rest, they can share one chip. A key without an arrow stays
  // whole and so prevents that.
  const held = new Set(keys.map((key) => key.replace(/Arrow\w+$/, '')));
  const areArrows = keys.length === 4 && held.size === 1 && keys.every((key) => key.includes('Arrow'));
  return areArrows ? [`${keyWords(`${[...held].join()}ArrowUp`)}↓←→`] : [...new Set(keys)].map((key) => keyWords(key));
}

/** "Ctrl+Shift+g" as the keys of this machine are labelled. */
export function keyWords(key: string, isMac = IsMacPlatform()): string {
  const names: Readonly<Record<string, string>> = isMac ? { ...signs, Ctrl: '⌘', Alt: '⌥', Shift: '⇧' } : signs;
  // A plus separates only if something follows it: "Ctrl++" splits into "Ctrl" and "+". Single
  // small letters become capitals, and names without a sign, such as "Tab", stay as they are.
  const parts = key.split(/\+(?=.)/).map((part) => names[part] ?? part.replace(/^[a-z]$/, (letter) => letter.toUpperCase()));
  return parts.join(isMac ? '' : '+');
}

const signs = { ' ': 'Space', ArrowUp: '↑', ArrowDown: '↓', ArrowLeft: '←', ArrowRight: '→', Escape: 'Esc', Delete: 'Del' };
