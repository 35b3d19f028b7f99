import type { EditorController } from '../../EditorController.ts';
import type { PropertiesPanel } from './PropertiesPanel.ts';
import type { QuickToolbar } from './QuickToolbar.ts';
import type { QZ_Component } from './QZ_Component.ts';

export interface Kind {
  Component: new () => QZ_Component;
  Settings?: new (editor: EditorController) => PropertiesPanel;
  QuickSettings?: new (editor: EditorController) => QuickToolbar;
}

const files = import.meta.glob<Record<string, { name: string }>>(['../QZ_*.ts', '!../*.test.ts']);
export const kindNames = Object.keys(files).map((path) => path.slice(3, -3));

/** The kinds whose code has loaded, by name. */
export const loadedKinds = new Map<string, Kind>();

/** The classes of a kind; its file loads on first use. One that extends another kind has the panels of that, unless it brings its own. */
export async function loadKind(name: string): Promise<Kind> {
  const known = loadedKinds.get(name);
  if (known) return known;
  const classes = (await files[`../${name}.ts`]?.()) ?? {};
  const Component = classes[name];
  if (Component?.name !== name) throw new Error(`There is no kind ${name}, or the build did not keep class names`);
  const extended = extendedBy(Component);
  const { Settings, QuickSettings } = extended ? await loadKind(extended) : {};
  const panels = { Settings: classes[`${name}Settings`] ?? Settings, QuickSettings: classes[`${name}QuickSettings`] ?? QuickSettings };
  const kind = { Component, ...panels } as never;
  loadedKinds.set(name, kind);
  return kind;
}

function extendedBy(Component: object): string | undefined {
  let next = Object.getPrototypeOf(Component);
  while (next?.name && !kindNames.includes(next.name)) next = Object.getPrototypeOf(next);
  return next?.name;
}
