import { display_ActionIndicator } from '#common/utils/notices.ts';
import { assignVisibly } from '../../components/base/assign-visibly.ts';
import { editLetters } from '../../components/base/edit-letters.ts';
import { growToText } from '../../components/base/fitting-size.ts';
import { border, fill, font, shadow, sideBorder } from '../../components/base/properties.ts';
import { isGroup } from '../../model/PropertyStore.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { EditorController } from '../EditorController.ts';
import type { WritableEditor } from '../WritableEditor.ts';
import type { EditManager } from './EditManager.ts';

/** One colour in some kinds, a list of them in others. */
const twins: Record<string, string> = {
  borderColor: 'borderColors',
  borderColors: 'borderColor',
  fillColor: 'fillColors',
  fillColors: 'fillColor',
};
const styles = Object.keys({ ...twins, ...fill(), ...border(), ...sideBorder(), ...shadow(), ...font() });
/** Lines with a course of their own have no style that others could take. */
const lines = ['QZ_ConnectorPath', 'QZ_ArrowPath'];

const letterStyles = {
  fontWeight: { on: 'bold', off: 'normal' },
  fontStyle: { on: 'italic', off: 'normal' },
  textDecoration: { on: 'underline', off: 'none' },
} as const;

/** The look of components: that of another one, and that of their letters. */
export const stylingOperations = {
  copyStyles(): void {
    const [item, another] = this.selected;
    if (!item || another) display_ActionIndicator('Select a single component to copy its styles');
    else if (isGroup(item)) display_ActionIndicator('Select a single component and not group to copy its styles');
    else if (!lines.includes(item.NAME)) {
      this.copyStylesComp = item;
      display_ActionIndicator('Copied styles');
    }
  },

  /** For as long as the window is open. */
  copySectionStyle(style: Readonly<Record<string, unknown>>): void {
    const editor: WritableEditor = this.editor;
    editor.sectionStyleClipboard = style;
  },

  /** Each component takes the styles that its kind has, in the form that its kind has them. */
  pasteStyles(): void {
    const values = this.copyStylesComp?.e2xml.settings.properties ?? {};
    void editLetters(this.editor.getSelectedComponents(), (component) => assignStyles(component, values));
  },
} satisfies ThisType<EditManager>;

/** All words of the selection take this style; when all have it, they lose it. Answers whether they have it now. */
export function toggleLetters(editor: EditorController, name: keyof typeof letterStyles): boolean {
  const { on, off } = letterStyles[name];
  const written = editor.getSelectedComponents().filter((each) => name in each && !each.hiddenControls?.includes(name));
  const value = written.every((component) => Reflect.get(component, name) === on) ? off : on;
  void editLetters(written, (component) => {
    assignVisibly(component, name, value);
    growToText(component, name);
  });
  return written.length > 0 && value === on;
}

/** Gives a component those of the stored values that make up its look. */
export function assignStyles(component: QZ_Component, values: Readonly<Record<string, unknown>>): void {
  const letters = lettersOf(component);
  // A kind may have colours that no other has, such as that of a slider's knob.
  const own = Object.keys(values).filter((name) => /Colors?$/.test(name) && Object.hasOwn(component.defaults, name));
  for (const name of new Set([...styles, ...own])) {
    const value = inFormOf(Reflect.get(component.defaults, name), values[name] ?? values[twins[name] ?? name]);
    if (value !== undefined) assignVisibly(component, name, value);
  }
  if (lettersOf(component) !== letters) growToText(component);
}

/** What says how much room a text takes. */
const lettersOf = (component: QZ_Component) => ['fontType', 'fontSize', 'fontWeight'].map((name) => Reflect.get(component, name)).join();

/** One value goes to all places of a list, and a list gives its first. Nothing where the two mean different things. */
function inFormOf(form: unknown, value: unknown): unknown {
  const given = [value].flat();
  const [first] = given;
  if (first === undefined || typeof first !== typeof [form].flat()[0]) return undefined;
  if (!Array.isArray(form)) return first;
  return given.length === form.length ? given : form.map(() => first);
}
