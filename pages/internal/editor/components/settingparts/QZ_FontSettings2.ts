/*
 * Builds the font controls for the selected components and leaves out those whose properties they
 * lack. The families in use are gathered first, as both the family button and the list of weights
 * depend on them. Choosing a family is left to the font controller, while the other controls write
 * their properties directly. The lists of weights are kept for the whole module, so that equal
 * choices share one list between redraws.
 */
import { html, type TemplateResult } from 'lit';
import { type FontChoice, type FontWeight, fetchWeights, fontFamilyOf, weightsOf } from '#common/fonts/local-fonts.ts';
import { type IconName, icon } from '#common/icons.ts';
import { type ChoiceOptions, choice, colorBox, dropDown, numberBox, type Property, toggleButton } from '#common/widgets/controls.ts';
import { beginsRight, type Font, type Spacing, type Text } from '../base/properties.ts';
import { SettingsPart } from '../base/SettingsPart.ts';

/** The font of all text of a component. */
export class QZ_FontSettings2 extends SettingsPart<
  Font & Partial<Pick<Text, 'textAlign'> & Spacing & { textPadding: number; beginsRight: boolean }>
> {
  override readonly title = 'Font';
  override readonly icon = 'typography';
  override readonly needs = 'fontSize';

  override controls() {
    // Most power-ups have only a family and a size.
    const isStyled = this.kinds.some((kind) => !kind.USERINTERACT || 'fontWeight' in kind);
    return [
      this.familyButton(),
      isStyled && this.weightList(),
      this.has('fontSize') &&
        numberBox('Font size', this.property('fontSize'), { icon: null, min: 1, unit: 'px', id: `qzFontSize_${this.eid}` }),
      this.settingsHolder.fontTools?.(),
      isStyled && colorBox('Font colour', this.property('fontColor')),
      this.has('fontStyle') &&
        html`<div class="qz-line">
        ${this.toggle('Italic', this.property('fontStyle'), 'italic', 'normal', 'italic')}
        ${this.toggle('Underline', this.property('textDecoration'), 'underline', 'none', 'underline')}
      </div>`,
      this.has('textAlign') && choice('Align', this.alignment, aligns),
      this.has('lineHeight') && numberBox('Line height', this.property('lineHeight'), { icon: 'line-height', step: 0.1 }),
      this.has('charSpace') && numberBox('Letter spacing', this.property('charSpace'), { icon: 'letter-spacing', min: -99 }),
      this.has('padding') && numberBox('Padding', this.property('padding'), { icon: 'box-padding' }),
      this.has('textPadding') && numberBox('Text padding', this.property('textPadding'), { icon: 'box-padding', decimals: 0 }),
    ];
  }

  /** Offers the weights that all selected families have, and the present one. */
  private weightList(): TemplateResult {
    const { value, write } = this.property('fontWeight');
    const { families } = this;
    // The present weight stays in the list even if a family lacks it; otherwise the box could not
    // show what is stored. With one family that has `normal` and `bold` and a stored `300`, three
    // weights are offered.
    const isOffered = (weight: FontWeight) => weight === value || families.every((family) => weightsOf(family).includes(weight));
    const offered = [...weightNames].filter(([weight]) => isOffered(weight));
    // The key holds families and weights, so when a family turns out to have more weights, a new
    // key and a new list arise.
    const key = `${families} ${offered}`;
    const list = weightLists.get(key) ?? Object.fromEntries(offered.map(([weight, name]) => [optionOf(weight), name]));
    // This check must stand before the `set` below, or the key would always be found and no
    // weights would be fetched. Later redraws with the same key start no further fetch.
    if (!weightLists.has(key)) for (const family of families) void fetchWeights(family);
    weightLists.set(key, list);
    const choose = (option: string) => {
      // Undoes `optionOf`: `w300` becomes `300`. The `w` goes only before a digit, so names such
      // as `normal` pass unchanged.
      const weight = option.replace(/^w(?=\d)/, '') as FontWeight;
      write(weight);
      // The next connector starts with the weight of the last one.
      if (this.components[0]?.CONNECTOR) this.editor.lastConnectionProperties.fontWeight = weight;
    };
    // An absent value is passed on as it is, since `optionOf` needs a text.
    return dropDown<string>('Weight', { value: value && optionOf(value), write: choose }, list, { id: `qzFontWeightType_${this.eid}` });
  }

  private familyButton(): TemplateResult {
    const { families } = this;
    // Two or more families are shown as one word, since the button has room for a single name.
    const [family] = families.length > 1 ? ['Mixed'] : families;
    // `currentTarget` is taken out of the event before the first `await`, because the browser
    // clears it once the event has been dispatched.
    const open = async ({ currentTarget }: Event) => {
      const fonts = await this.editor.use('fontController');
      // The same part can stand in the quick settings or elsewhere, and this decides which of the
      // two font lists opens. If the controller does not load, the click does nothing.
      const isQuick = this.settingsHolder === (this.editor.lastQuickSetting as unknown);
      fonts?.[isQuick ? 'openMenu' : 'openUsed'](currentTarget as HTMLElement, this.written);
    };
    return html`<button class="qz-field is-wide" id="qzFontFamily_${this.eid}" aria-label="Font family: ${family}" aria-haspopup="dialog" @click=${open}>
      <span class="qz-grow qz-clip">${family}</span>${icon('chevron-right')}
    </button>`;
  }

  /** A text that runs from the right stands there until somebody chooses. */
  private get alignment(): Property<keyof typeof aligns> {
    const property = this.property('textAlign');
    // Only the shown value becomes `right`; nothing is stored until the user picks an alignment. A
    // component's own `beginsRight` wins over the computed one, and one such component is enough.
    // A stored `center` is never replaced.
    return property.value === 'left' && this.components.some((each) => each.beginsRight ?? beginsRight(each))
      ? { ...property, value: 'right' }
      : property;
  }

  private get families(): readonly string[] {
    const fonts = this.known('fonts', () => {
      const found: FontChoice[] = [];
      // Both fields must agree, so the same `fontType` with another `isGoogleFontUsed` counts as a
      // font of its own.
      const isSameFont = (one: FontChoice | undefined, other: FontChoice) =>
        one?.fontType === other.fontType && one?.isGoogleFontUsed === other.isGoogleFontUsed;
      // The last font found is compared first, which spares the search through all of them in a
      // long run of equal fonts. The fonts A, A, B, A give A, B, in the order of their first
      // appearance.
      for (const font of this.storedWith('fontType') as readonly FontChoice[])
        if (!isSameFont(found.at(-1), font) && !found.some((known) => isSameFont(known, font))) found.push(font);
      return found;
    });
    // A font that comes later makes another family of the same choice.
    return [...new Set(fonts.map(fontFamilyOf))];
  }

  /** The selected components that have a font. */
  private get written() {
    // The font controller receives just these, so components without a font are left out of its
    // changes.
    return this.components.filter((component) => 'fontType' in component);
  }

  private toggle<Value extends string>(
    label: string,
    { value, write }: Property<Value>,
    on: Value,
    off: Value,
    name: IconName,
  ): TemplateResult {
    // Turns a property of two texts into an on/off one. Any value other than `on`, an absent one
    // included, shows as off, and switching off writes the `off` text, such as `normal` for
    // italics.
    return toggleButton(label, { value: value === on, write: (turnsOn) => write(turnsOn ? on : off) }, name);
  }
}

const weightNames = new Map<FontWeight, string>([
  ['100', 'Thin'],
  ['200', 'Extra light'],
  ['300', 'Light'],
  ['normal', 'Normal'],
  ['500', 'Medium'],
  ['600', 'Semi-bold'],
  ['bold', 'Bold'],
  ['800', 'Extra bold'],
  ['900', 'Black'],
]);

/** An object sorts its numbers before all other names. */
const optionOf = (weight: FontWeight) => weight.replace(/^(?=\d)/, 'w');

/** A list is filled anew when it gets other options, so that each set of them is made once. */
const weightLists = new Map<string, ChoiceOptions<string>>();

const aligns = {
  left: { label: 'Left', icon: 'align-left' },
  center: { label: 'Centre', icon: 'align-center' },
  right: { label: 'Right', icon: 'align-right' },
  justify: { label: 'Justified', icon: 'align-justified' },
} as const;
