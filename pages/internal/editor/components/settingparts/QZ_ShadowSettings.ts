/*
 * Edits a shadow that is stored as one text: either the name of a preset or seven fields joined by
 * `::`. The first box picks the preset, and a custom shadow adds boxes for its fields. Each box
 * sees its field as a property of its own, and writing or previewing one rebuilds the whole text.
 */
import { colorBox, dropDown, numberBox, type Property, slider } from '#common/widgets/controls.ts';
import type { Shadow } from '../base/properties.ts';
import { SettingsPart } from '../base/SettingsPart.ts';

/** A preset, or a shadow of one's own. */
export class QZ_ShadowSettings extends SettingsPart<Shadow> {
  override readonly title = 'Shadow';
  override readonly icon = 'shadow';
  override readonly needs = 'shadowType';

  override controls() {
    const { value = 'none', write } = this.property('shadowType');
    const isCustom = value.includes('custom');
    // Choosing `custom` stores the complete default text, so that each box has a field to read;
    // presets are stored by name.
    const type = { value: isCustom ? 'custom' : value, write: (type: string) => write(type === 'custom' ? firstCustom : type) };
    const typeBox = dropDown('Shadow', type as Property<keyof typeof types>, types, { width: 'wide' });
    if (!isCustom) return [typeBox];
    return [
      typeBox,
      numberBox('X', this.number(1), { min: -999 }),
      numberBox('Y', this.number(2), { min: -999 }),
      numberBox('Blur', this.number(3)),
      numberBox('Spread', this.number(4), { min: -999 }),
      colorBox('Shadow colour', this.field(5), { width: 'wide' }),
      slider('Opacity', this.number(6)),
    ];
  }

  /** One field of the stored text. */
  private field(index: number): Property<string> {
    const { value = '', write, preview } = this.property('shadowType');
    const fields = value.split('::');
    // A text with fewer than seven fields, such as a preset's name, is replaced by the defaults.
    const all = fields.length < 7 ? firstCustom.split('::') : fields;
    // `with` returns a copy, so each call starts from the stored fields. Setting field 3 of the
    // default to 8 gives `custom::0::5::8::0::#000000::0.2`.
    const join = (field: string) => all.with(index, field).join('::');
    return { value: all[index], write: (field) => write(join(field)), preview: (field) => preview?.(join(field)) };
  }

  private number(index: number): Property<number> {
    const { value, write, preview } = this.field(index);
    return { value: Number(value), write: (number) => write(String(number)), preview: (number) => preview?.(String(number)) };
  }
}

/**
 * After the type come X, Y, blur, spread, colour and opacity; the indexes used in `controls`
 * depend on this order.
 */
const firstCustom = 'custom::0::5::5::0::#000000::0.2';

const types = { none: 'None', all: 'All sides', top: 'Top', right: 'Right', bottom: 'Bottom', left: 'Left', custom: 'Custom' };
