import './panels.css';
import type { EditorController } from '../../EditorController.ts';
import { PropertiesPanel } from './PropertiesPanel.ts';
import { QuickToolbar } from './QuickToolbar.ts';
import type { QZ_Component } from './QZ_Component.ts';
import type { SettingsHolder } from './Settings.ts';
import type { SettingsPart } from './SettingsPart.ts';

// All that the file of a kind is written with.
export { html } from 'lit';
export * as part from '../settingparts/index.ts';
export { border, customCSS, fill, font, look, markup, shadow, sideBorder, wholeBox } from './properties.ts';
export { QZ_Component, withProperties } from './QZ_Component.ts';

/** A part that asks for no property that `C` lacks. */
type PartFor<C extends QZ_Component> = new (settingsHolder: SettingsHolder<C>) => Pick<SettingsPart, 'section' | 'button'>;

/** The full panel of a kind, with these parts from top to bottom. */
export function propertiesPanel<C extends QZ_Component>(...parts: PartFor<C>[]): new (editor: EditorController) => PropertiesPanel<C> {
  return class extends PropertiesPanel<C> {
    protected override readonly parts = parts.map((Part) => new Part(this)) as SettingsPart[];
  };
}

/** The quick toolbar of a kind, with a button for each part from left to right. */
export function quickToolbar<C extends QZ_Component>(...parts: PartFor<C>[]): new (editor: EditorController) => QuickToolbar<C> {
  return class extends QuickToolbar<C> {
    protected override readonly parts = parts.map((Part) => new Part(this)) as SettingsPart[];
  };
}
