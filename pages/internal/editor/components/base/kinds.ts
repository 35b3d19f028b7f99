import type { EditorController } from '../../canvas/EditorController.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { provideKinds } from '../../model/saved/load-page.ts';
import type { PropertiesPanel } from './PropertiesPanel.ts';
import type { QuickToolbar } from './QuickToolbar.ts';

export interface Kind {
  Component: new () => QZ_Component;
  Settings?: new (editor: EditorController) => PropertiesPanel;
  QuickSettings?: new (editor: EditorController) => QuickToolbar;
}

type Classes = Record<string, { name: string }>;

const paths = import.meta.glob<Classes>(['../*/**/QZ_*.ts', '../../powerups/**/QZ_*.ts', '!**/{base,settingparts}/**', '!**/*.test.ts']);
const files = new Map(Object.entries(paths).map(([path, load]) => [path.slice(path.lastIndexOf('/') + 1, -3), load]));
export const kindNames = [...files.keys()];

/** The kinds whose code has loaded, by name. */
export const loadedKinds = new Map<string, Kind>();

provideKinds({ load: loadKind, loaded: loadedKinds });

/** The page has these files, by their kinds: nobody waits for them any more. */
export function bringKinds(brought: Record<string, Classes>): void {
  for (const [name, classes] of Object.entries(brought)) files.set(name, async () => classes);
}

/** The classes of a kind; its file loads on first use. One that extends another kind has the panels of that, unless it brings its own. */
export async function loadKind(name: string): Promise<Kind> {
  const known = loadedKinds.get(name);
  if (known) return known;
  const classes = (await files.get(name)?.()) ?? {};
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
