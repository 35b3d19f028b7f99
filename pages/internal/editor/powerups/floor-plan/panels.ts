/*
 * Builds the settings panel and the quick toolbar of a floor plan from the same four stored
 * properties. `lookOf` turns the stored strings into values the controls can show. Both classes
 * pass it their own `property` lookup and lay out the results, one as drop-downs and a switch, the
 * other as menus and buttons. A change goes back through the `write` of the property it came from.
 */
import { html } from 'lit';
import { icon } from '#common/icons.ts';
import { type ChoiceOptions, dropDown, type Property, switchBox, toggleButton, toolButton } from '#common/widgets/controls.ts';
import { choiceItems } from '#common/widgets/fields/choices.ts';
import { UNITS, unitOf } from '#contract/powerups/floor-plan/units.ts';
import type { Settings } from '../../components/base/Settings.ts';
import { AttachingToolbar } from '../base/AttachingToolbar.ts';
import { menuTool, PowerUpPanel } from '../base/PowerUpToolbar.ts';
import { FLOOR_PLAN_THEMES, FONT_SCALES } from './drawing/look.ts';
import type { QZ_FloorPlan_ID } from './QZ_FloorPlan_ID.ts';

type Panel = Settings<QZ_FloorPlan_ID>;

const themes: ChoiceOptions<keyof typeof FLOOR_PLAN_THEMES> = { soft: 'Soft', blueprint: 'Blueprint', marker: 'Marker' };
/**
 * `satisfies` makes the type check fail when a font scale has no text here, which the wider
 * `string` key type would let pass.
 */
const sizes: ChoiceOptions<string> = { s: 'Small text', m: 'Medium text', l: 'Large text', xl: 'Very large text' } satisfies Record<
  keyof typeof FONT_SCALES,
  string
>;

/** A property that was stored with something else shows what the plan makes of it. */
const shown = <Value extends string>({ value, write }: Property<string>, read: (value: string) => Value): Property<Value> => ({
  value: value === undefined ? undefined : read(value),
  write,
});

/**
 * Names the plan does not know fall back: a stored theme "neon" shows as "soft", an unknown text
 * size as "m". `Object.hasOwn` also keeps inherited names such as "toString" from counting as a
 * theme.
 */
const lookOf = (
  panel: Panel,
  property: <Name extends 'floorTheme' | 'showDims' | 'units' | 'fontScale'>(name: Name) => Property<string>,
) => ({
  theme: shown(property('floorTheme'), (name) =>
    Object.hasOwn(FLOOR_PLAN_THEMES, name) ? (name as keyof typeof FLOOR_PLAN_THEMES) : 'soft',
  ),
  units: shown(property('units'), unitOf),
  size: shown(property('fontScale'), (name) => (Object.hasOwn(FONT_SCALES, name) ? name : 'm')),
  dims: {
    value: panel.components.every(({ look }) => look.showDims),
    // The property holds text, so the switch writes "true" or "false". It reads as on only if
    // every component shows its dimensions; a mixed selection shows it as off.
    write: (isOn: boolean) => property('showDims').write(String(isOn)),
  },
});

/**
 * Does nothing when the controller does not come. Callers must read `currentTarget` before this
 * waits, because the browser clears it once the event has been dispatched.
 */
const openFonts = async (panel: Panel, anchor: HTMLElement) =>
  (await panel.editor.use('fontController'))?.openMenu(anchor, panel.components);

export class QZ_FloorPlan_IDSettings extends PowerUpPanel<QZ_FloorPlan_ID> {
  override controls() {
    const { theme, units, size, dims } = lookOf(this, (name) => this.property(name));
    return [
      dropDown('Theme', theme, themes),
      dropDown('Units', units, UNITS),
      dropDown('Text size', size, sizes, { width: 'wide' }),
      switchBox('Show dimensions', dims, { width: 'wide' }),
      this.components.length === 1 &&
        html`<button class="qz-btn is-wide" @click=${() => this.components[0]?.openImport()}>${icon('upload')}Import</button>`,
    ];
  }
}

export class QZ_FloorPlan_IDQuickSettings extends AttachingToolbar<QZ_FloorPlan_ID> {
  protected override readonly attaching = {
    label: 'Attach a picture of a floor plan to recreate',
    words: 'Draw the attached floor plan',
  };
  protected override readonly examples = [
    'A flat for a family of four with two bathrooms and a balcony',
    'A studio of 30 square meters with a separate bathroom',
    'An office for twelve people with two meeting rooms and a kitchen',
    'A small café with a kitchen, storage and restrooms',
  ];

  override controls() {
    const { theme, units, size, dims } = lookOf(this, (name) => this.property(name));
    return [
      menuTool('Theme', 'palette', choiceItems(theme, themes)),
      toggleButton('Show dimensions', dims, 'ruler-measure'),
      menuTool('Units', 'ruler-2', choiceItems(units, UNITS)),
      menuTool('Text size', 'text-size', choiceItems(size, sizes)),
      toolButton('Font', 'typography', ({ currentTarget }) => openFonts(this, currentTarget as HTMLElement)),
      this.components.length === 1 && toolButton('Import', 'upload', () => this.components[0]?.openImport()),
    ];
  }

  /**
   * The attach tool follows the inherited options while `isNew` holds; otherwise the inherited
   * ones are left out too.
   */
  protected override promptOptions(isNew: boolean): unknown {
    return isNew ? [super.promptOptions(isNew), this.attachTool()] : '';
  }
}
