/*
 * Lets the user write CSS declarations for one named part of a single component. The declarations
 * of all parts are stored together as JSON in `cssJson`. The text area shows those of the chosen
 * part, and each edit or preview parses the stored text, replaces that one entry and writes the
 * whole back.
 */
import { choice, type Property, textArea } from '#common/widgets/controls.ts';
import { cssClassesOf, parseCustomCSS, parseDeclarations, writeDeclarations } from '../base/custom-css.ts';
import { SettingsPart } from '../base/SettingsPart.ts';

/** The user's own CSS for each part of a component's drawing. */
export class QZ_CSSSettings extends SettingsPart<{ cssJson: string }> {
  override readonly title = 'Custom CSS';
  override readonly icon = 'code';
  override readonly needs = 'cssJson';
  private currentCSSClassName = '';

  /** The part is for one component, as others may have parts of other names; whiteboards do not have it. */
  override get isNeeded() {
    return super.isNeeded && this.components.length === 1 && !qz_main.IDEAMODE;
  }

  override controls() {
    const names = this.components.flatMap(cssClassesOf);
    // The remembered name may be missing from the present component, so it falls back to the first
    // one.
    if (!names.includes(this.currentCSSClassName)) this.currentCSSClassName = names[0] as string;
    const shown = {
      value: this.currentCSSClassName,
      write: (name: string) => {
        this.currentCSSClassName = name;
        this.renderNow();
      },
    };
    return [
      names.length > 1 && choice('Part', shown, Object.fromEntries(names.map((name) => [name, name.replace('_css', '')]))),
      textArea('Declarations', this.text(this.currentCSSClassName), { width: 'wide', rows: 4, placeholder: 'opacity: 0.5;' }),
    ];
  }

  private text(name: string): Property<string> {
    const assign = (text: string) => (component: { cssJson: string }) => {
      // The stored CSS is read anew from the component that is being changed, so the entries of
      // its other parts survive.
      const css = { ...parseCustomCSS(component.cssJson), [name]: parseDeclarations(text) };
      // When no part has a declaration left, an empty text is stored instead of JSON with empty
      // objects: `{"a":{},"b":{}}` becomes ''.
      const isEmpty = Object.values(css).every((declarations) => Object.keys(declarations).length === 0);
      component.cssJson = isEmpty ? '' : JSON.stringify(css);
    };
    return {
      value: writeDeclarations(parseCustomCSS(this.value('cssJson') ?? '')[name]),
      write: (text) => this.edit(assign(text)),
      preview: (text) => this.preview(assign(text)),
    };
  }
}
