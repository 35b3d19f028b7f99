import { dropDown, type Options, type Property, textArea } from '../../../common/widgets/controls.ts';
import { parseCustomCSS, parseDeclarations, writeDeclarations } from '../base/custom-css.ts';
import type { CustomCSS } from '../base/properties.ts';
import { SettingsPart } from '../base/SettingsPart.ts';

/** The user's own CSS for each part of a component's drawing. */
export class QZ_CSSSettings extends SettingsPart<Pick<CustomCSS, 'cssJson'>> {
  override readonly title = 'Custom CSS';
  override readonly icon = 'code';
  override readonly needs = 'cssJson';
  private currentCSSClassName?: string;
  private classes?: Options<string>;

  override controls() {
    const names = (this.components[0] as Partial<CustomCSS> | undefined)?.cssClasses ?? [];
    this.classes ??= Object.fromEntries(names.map((name) => [name, name]));
    this.currentCSSClassName ??= names[0];
    const shown = {
      value: this.currentCSSClassName,
      write: (name: string) => {
        this.currentCSSClassName = name;
        this.renderNow();
      },
    };
    return [
      names.length > 1 ? dropDown('Part', shown, this.classes, { width: 'wide' }) : '',
      textArea('Declarations', this.text(this.currentCSSClassName ?? ''), { width: 'wide', rows: 4, placeholder: 'opacity: 0.5;' }),
    ];
  }

  private text(name: string): Property<string> {
    const assign = (text: string) => (component: { cssJson: string }) => {
      const css = { ...parseCustomCSS(component.cssJson), [name]: parseDeclarations(text) };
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
