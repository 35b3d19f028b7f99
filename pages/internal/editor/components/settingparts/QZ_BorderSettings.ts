/*
 * Edits the style, width and colour of a border, and its radius where there is one. The chosen
 * side is state of the part, not of the components: it becomes an index, and each box reads and
 * writes its property through that index. Where the width is a single value, the choice of side is
 * left out.
 */
import { choice, colorBox, dropDown, numberBox } from '#common/widgets/controls.ts';
import type { LineStyle } from '../base/properties.ts';
import { SettingsPart } from '../base/SettingsPart.ts';

/** A border for each side, or one for the whole outline. */
interface AnyBorder {
  borderColors?: readonly string[];
  borderColor?: string;
  borderType: LineStyle | readonly LineStyle[];
  borderWidth: number | readonly number[];
  borderRadius?: number | readonly number[];
  borderShow?: boolean;
}

/** The sides are offered where components keep a border for each. */
export class QZ_BorderSettings extends SettingsPart<AnyBorder> {
  override readonly title = 'Border';
  override readonly icon = 'border-style-2';
  override readonly needs = 'borderWidth';
  protected override readonly kit = 'wire';
  private currentSelectedBorder: keyof typeof sides = 'all';

  override controls() {
    const hasSides = Array.isArray(this.value('borderWidth'));
    // Without a list of widths the remembered side is ignored, so that a single border is
    // addressed as a whole.
    const index = hasSides ? sideIndex[this.currentSelectedBorder] : 'all';
    const side = { value: this.currentSelectedBorder, write: (side: keyof typeof sides) => this.selectSide(side) };
    const style = this.entry('borderType', index);
    // A border counts as none by its style or by `borderShow`, so a stored `dashed` with
    // `borderShow` false is shown as `none`.
    const isNone = style.value === 'none' || this.value('borderShow') === false;
    const always = this.kinds.some(({ alwaysHasBorder }) => alwaysHasBorder);
    // Just the shown value changes; writing still goes to the stored style. Where one of the kinds
    // always has a border, the list has no `none`, so `solid` stands in for it.
    const shownStyle = { ...style, value: isNone ? (always ? 'solid' : 'none') : style.value } as const;
    const hasRadius = this.has('borderRadius');
    return [
      hasSides && choice('Side', side, sides),
      dropDown('Border style', shownStyle, (always ? lines : linesOrNone) as typeof linesOrNone),
      numberBox('Border width', this.entry('borderWidth', index), { icon: null, unit: 'px' }),
      colorBox('Border colour', this.entry(['borderColors', 'borderColor'], index), hasRadius ? {} : { width: 'wide' }),
      hasRadius && numberBox('Radius', this.entry('borderRadius', index), { icon: 'border-radius' }),
    ];
  }

  private selectSide(side: keyof typeof sides): void {
    this.currentSelectedBorder = side;
    // Choosing a side changes no component, so the part has to redraw itself for the boxes to show
    // the entries of that side.
    this.renderNow();
  }
}

const lines = { solid: 'Solid', dashed: 'Dashed', dotted: 'Dotted' };
const linesOrNone = { ...lines, none: 'None' };

const sides = {
  all: { label: 'All sides', icon: 'border-outer' },
  top: { label: 'Top', icon: 'border-top' },
  right: { label: 'Right', icon: 'border-right' },
  bottom: { label: 'Bottom', icon: 'border-bottom' },
  left: { label: 'Left', icon: 'border-left' },
} as const;
/**
 * The sides count from 1, so `top` reads entry 1 of a list and not entry 0.
 */
const sideIndex = { all: 'all', top: 1, right: 2, bottom: 3, left: 4 } as const;
